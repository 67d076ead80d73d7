import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** How long anything may take that is waited for: a busy machine needs half a minute to open a window. */
export const PATIENCE_MS = 120_000

/** A folder of its own for each test file: application data, temporary files and acceptance scripts. */
export class Desk {
  readonly folder = mkdtempSync(join(tmpdir(), 'corvane-e2e-'))
  readonly appData = join(this.folder, 'config')
  readonly #running: Run[] = []
  #scripts = 0

  constructor() {
    for (const name of ['config', 'temp']) mkdirSync(join(this.folder, name))
  }

  start(switches: string[], environment: Record<string, string> = {}): Run {
    const run = new Run(switches, {
      ...process.env,
      XDG_CONFIG_HOME: this.appData,
      TMPDIR: join(this.folder, 'temp'),
      ...environment,
    })
    this.#running.push(run)
    return run
  }

  /** Runs a text in the window's page and answers what it returned. */
  async inPage(script: string, switches = ['--demo'], environment: Record<string, string> = {}): Promise<unknown> {
    const { stdout, stderr } = await this.start([...switches, this.acceptance(script)], environment).end()
    const line = stdout.match(/^ACCEPTANCE_RESULT (.*)$/m)?.[1]
    if (!line) throw new Error(`No result.\n${stdout}\n${stderr}`)
    return JSON.parse(line).result
  }

  acceptance(script: string): string {
    const file = join(this.folder, `script-${this.#scripts++}.js`)
    writeFileSync(file, script)
    return `--acceptance-script=${file}`
  }

  async clear(): Promise<void> {
    await Promise.all(this.#running.map(run => run.stop()))
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

interface Ending {
  code: number | null
  stdout: string
  stderr: string
}

/** One run of the core from its start to its end. */
class Run {
  readonly process: ChildProcess
  readonly #ended: Promise<unknown>
  #stdout = ''
  #stderr = ''

  constructor(switches: string[], env: NodeJS.ProcessEnv) {
    // With as much room for short-lived objects as everywhere.
    const core = ['--max-semi-space-size=8', 'app/core/main.ts']
    this.process = spawn(process.execPath, [...core, ...switches], { env, stdio: 'pipe' })
    this.process.stdout?.on('data', chunk => {
      this.#stdout += chunk
    })
    this.process.stderr?.on('data', chunk => {
      this.#stderr += chunk
    })
    this.#ended = once(this.process, 'close')
  }

  async end(): Promise<Ending> {
    await this.#ended
    return { code: this.process.exitCode, stdout: this.#stdout, stderr: this.#stderr }
  }

  async stop(): Promise<Ending> {
    this.process.kill('SIGTERM')
    return this.end()
  }
}

export async function until(
  holds: () => boolean | Promise<boolean>,
  what: string,
  milliseconds = PATIENCE_MS,
): Promise<void> {
  const deadline = Date.now() + milliseconds
  while (!(await holds())) {
    if (Date.now() > deadline) throw new Error(`Waited ${milliseconds} ms in vain for ${what}.`)
    await new Promise(resolve => setTimeout(resolve, 50))
  }
}

/** Pids of the processes whose command line or environment names the text. */
export function processesNaming(text: string): number[] {
  const listing = execFileSync('ps', ['-eww', '-o', 'pid=,args=', 'e'], { encoding: 'utf8', maxBuffer: 64 * 2 ** 20 })
  return listing
    .split('\n')
    .filter(line => line.includes(text))
    .map(line => Number.parseInt(line, 10))
    .filter(pid => pid !== process.pid)
}
