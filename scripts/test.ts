import { spawnSync } from 'node:child_process'
import { needBrowser } from './browser.ts'
import { buildPage } from './page.ts'
import { run, stop } from './work.mjs'

const chosenFiles = process.argv.slice(2)

if (chosenFiles.length > 0) {
  await setUp().catch(stop)
  process.exitCode = spawnSync(process.execPath, ['--test', ...chosenFiles], { stdio: 'inherit' }).status ?? 1
} else {
  const checks = [
    step('Formatting and lint', tool('@biomejs/biome/bin/biome', 'check')),
    step('Types of core, desktop layer and scripts', tool('typescript/bin/tsc', '-p', 'tsconfig.json')),
    step('Types of what core and window share', tool('typescript/bin/tsc', '-p', 'app/shared/tsconfig.json')),
    step('Types of the window', tool('typescript/bin/tsc', '-p', 'app/ui/tsconfig.json')),
    step('Page and browser', setUp()),
  ]
  for (const check of checks) await report(check)
  await report(step('Unit tests', tests('app/**/*.test.ts', 'simulator/**/*.test.ts', 'scripts/**/*.test.ts')))
  await report(step('End-to-end tests', tests('tests/**/*.test.ts')))
}

async function setUp(): Promise<void> {
  await Promise.all([buildPage(), needBrowser()])
}

function tool(program: string, ...args: string[]): Promise<void> {
  return run(process.execPath, [`node_modules/${program}`, ...args])
}

function tests(...patterns: string[]): Promise<void> {
  return run(process.execPath, ['--test', ...patterns])
}

interface Outcome {
  name: string
  seconds: number
  failure?: Error
}

/** Never rejects: steps run side by side and are reported in their order. */
function step(name: string, work: Promise<void>): Promise<Outcome> {
  const started = performance.now()
  const outcome = (failure?: Error) => ({ name, seconds: (performance.now() - started) / 1000, failure })
  return work.then(() => outcome(), outcome)
}

async function report(pending: Promise<Outcome>): Promise<void> {
  const { name, seconds, failure } = await pending
  console.log(`${name}: ${failure ? 'failed after' : 'good,'} ${seconds.toFixed(1)} s`)
  if (failure) stop(new Error(failure.message.replace(/^ *✔.*\n/gm, '')))
}
