import { spawnSync } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { run, stop } from './work.mjs'

const testRunner = ['--test', '--test-timeout=300000']
/**
 * A test that hangs fails by its name, but its file ends only when nothing in it looks for anything any more. The
 * runner then names the file too. (Its own `--test-force-exit` loses results.)
 */
const LONGEST_RUN_MS = 20 * 60_000
const chosenFiles = process.argv.slice(2)

if (chosenFiles.length > 0) {
  await setUp().catch(stop)
  const { status } = spawnSync(process.execPath, [...testRunner, ...chosenFiles], {
    stdio: 'inherit',
    timeout: LONGEST_RUN_MS,
  })
  process.exitCode = status ?? 1
} else {
  report(await step('Page and browser', setUp()))
  const checks = await Promise.all([
    step('Formatting and lint', tool('@biomejs/biome/bin/biome', 'check')),
    step('Types of core, desktop layer and scripts', tool('typescript/bin/tsc', '-p', 'tsconfig.json')),
    step('Types of what core and window share', tool('typescript/bin/tsc', '-p', 'app/shared/tsconfig.json')),
    step('Types of the window', tool('typescript/bin/tsc', '-p', 'app/ui/tsconfig.json')),
    step('Types of the window’s tests', tool('typescript/bin/tsc', '-p', 'app/ui/tsconfig.tests.json')),
  ])
  checks.forEach(report)
  const unitTests = ['app/**/*.test.ts', 'simulator/**/*.test.ts', 'scripts/**/*.test.ts']
  report(await step('Unit tests', tests(unitTests, availableParallelism())))
  // Each of these files has a browser of its own, which keeps two processors busy.
  report(await step('End-to-end tests', tests(['tests/**/*.test.ts'], Math.ceil(availableParallelism() / 2))))
}

async function setUp(): Promise<void> {
  await Promise.all([buildPage(), needBrowser()])
}

function tool(program: string, ...args: string[]): Promise<void> {
  return run(process.execPath, [`node_modules/${program}`, ...args])
}

function tests(patterns: string[], atOnce: number): Promise<void> {
  const runner = [...testRunner, `--test-concurrency=${atOnce}`, ...patterns]
  return run(process.execPath, runner, { timeout: LONGEST_RUN_MS })
}

interface Outcome {
  name: string
  seconds: number
  failure?: Error
}

/** Never rejects, so that steps can run side by side and be reported in their order. */
function step(name: string, work: Promise<void>): Promise<Outcome> {
  const started = performance.now()
  const outcome = (failure?: Error) => ({ name, seconds: (performance.now() - started) / 1000, failure })
  return work.then(() => outcome(), outcome)
}

function report({ name, seconds, failure }: Outcome): void {
  console.log(`${name}: ${failure ? 'failed after' : 'good,'} ${seconds.toFixed(1)} s`)
  if (failure) stop(new Error(failure.message.replace(/^ *✔.*\n/gm, '')))
}
