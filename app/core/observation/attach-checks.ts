import { join } from 'node:path'
import { EngineProcess, type ProcessEnd, type ProcessOutput } from '../engine/engine-process.ts'
import { inBackground } from '../engine/in-background.ts'

interface AttachOptions {
  demo: boolean
  /** Holds the folder `scripts` with the attach script. */
  projectRoot: string
  nativeDirectory?: string
  log: (line: string) => void
  start?: (...process: ConstructorParameters<typeof EngineProcess>) => Pick<EngineProcess, 'ended'>
  /** Only ever runs forward. */
  now?: () => number
}

interface Entry {
  attempts: number
  /** From when the next run is due; never again once the pid is done or given up. */
  next: number
}

interface Run extends ProcessEnd {
  /** What it said, without blank lines. */
  lines: string[]
}

const RETRY_DELAYS_MS = [2000, 10_000, 30_000, 60_000]
const DONE_EXIT_CODES = [0, 2]

export function createAttachChecks(options: AttachOptions): AttachChecks | null {
  return options.demo ? null : new AttachChecks(options)
}

/** Runs the attach script once for each game process, one at a time, and a failed run a few times more. */
class AttachChecks {
  readonly #options: AttachOptions
  readonly #now: () => number
  readonly #entries = new Map<number, Entry>()
  #running = false
  #stopped = false

  constructor(options: AttachOptions) {
    this.#options = options
    this.#now = options.now ?? (() => performance.now())
  }

  /** Takes the pids of a process listing. Retries have no timer of their own: each listing looks what is due. */
  sync(pids: ReadonlySet<number>): void {
    if (this.#stopped) return
    for (const pid of this.#entries.keys()) if (!pids.has(pid)) this.#entries.delete(pid)
    for (const pid of pids) if (!this.#entries.has(pid)) this.#entries.set(pid, { attempts: 0, next: 0 })
    this.#checkNext()
  }

  forget(pid: number): void {
    this.#entries.delete(pid)
  }

  /** A run that is going on ends by itself: a helper that is only half attached could harm the game. */
  stop(): void {
    this.#stopped = true
    this.#entries.clear()
  }

  #checkNext(): void {
    if (this.#running || this.#stopped) return
    const due = [...this.#entries].find(([, { next }]) => this.#now() >= next)
    if (due) inBackground('helper attach', this.#check(...due))
  }

  async #check(pid: number, entry: Entry): Promise<void> {
    entry.attempts++
    this.#running = true
    const run = await this.#run(pid)
    this.#running = false
    if (this.#stopped) return
    this.#judge(pid, entry, run)
    this.#checkNext()
  }

  async #run(pid: number): Promise<Run> {
    const { projectRoot, nativeDirectory, start = (...process) => new EngineProcess(...process) } = this.#options
    const script = join(projectRoot, 'scripts', 'Attach-RaidClients.ps1')
    const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', script]
    args.push('-Quiet', '-ClientPid', String(pid))
    if (nativeDirectory) args.push('-NativeDirectory', nativeDirectory)
    const lines: string[] = []
    const onOutput = ({ text }: ProcessOutput) => {
      if (text.trim()) lines.push(text.trim())
    }
    return { lines, ...(await start('powershell.exe', args, { onOutput, outlivesCore: true }).ended) }
  }

  #judge(pid: number, entry: Entry, { lines, exitCode, launchError }: Run): void {
    const { log } = this.#options
    for (const line of lines) log(line)
    if (this.#entries.get(pid) !== entry) return
    entry.next = Number.POSITIVE_INFINITY
    if (DONE_EXIT_CODES.includes(exitCode as number)) return
    const cause = launchError?.message ?? lines.at(-1) ?? `exit ${exitCode}`
    const delay = RETRY_DELAYS_MS[entry.attempts - 1]
    if (delay) entry.next = this.#now() + delay
    const consequence = delay ? `retry in at least ${delay / 1000}s` : 'no retries remain'
    log(`Raid PID ${pid}: helper check failed (${cause}); ${consequence}.`)
  }
}
