import type { ActionRequest } from '../../shared/action-request.ts'
import { type ActionRun, NOT_VERIFIED, type RunStatus } from '../../shared/action-runs.ts'
import { actionRow } from '../../shared/actions.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { After } from '../engine/after.ts'
import type { ProcessOutput } from '../engine/engine-process.ts'
import type { ActionJournal } from '../runs/action-journal.ts'
import type { OutputLines } from '../runs/output-lines.ts'

export interface RunEnd {
  status: Exclude<RunStatus, 'running'>
  /** None when the run ended in another way than by itself. */
  exitCode?: number | null
  /** Closes its output. */
  says?: string
}

/** What an exit code of the engine means; null when there was none. */
export function endFor(exitCode: number | null): RunEnd {
  if (exitCode === 0) return { status: 'succeeded', exitCode }
  if (exitCode === 3) return { status: 'not-executed', exitCode }
  return { status: 'uncertain', exitCode, says: `\n${NOT_VERIFIED}` }
}

interface ActiveRunOptions {
  row: ActionRun
  lines: OutputLines
  deadlineMs: number
  /** Those on which the engine works now; the run stands there until it is released. */
  active: Map<ActionRun, ActiveRun>
  journal: ActionJournal
  after: After
  /** Sees to what follows from its end. */
  onEnd(run: ActiveRun, end: RunEnd): void
}

/** One run while a process of the engine works on it. */
export class ActiveRun {
  readonly row: ActionRun
  readonly lines: OutputLines
  readonly #options: ActiveRunOptions
  #cancelDeadline = () => {}

  constructor(options: ActiveRunOptions) {
    this.row = options.row
    this.lines = options.lines
    this.#options = options
    options.active.set(this.row, this)
  }

  get isRunning(): boolean {
    return this.row.status === 'running'
  }

  /** `stop` ends the process that has the run now, and says so. */
  handTo(stop: () => string): void {
    const { after, deadlineMs } = this.#options
    this.#cancelDeadline = after(deadlineMs, () => {
      const retirement = stop()
      this.finish({
        status: 'uncertain',
        says: `\nACTION_DEADLINE_EXCEEDED: the action did not finish within ${deadlineMs} ms. ${retirement}; ownership remains tracked until process exit. The outcome is uncertain and nothing was retried.`,
      })
    })
  }

  hear(output: ProcessOutput): void {
    if (!this.isRunning) return
    this.lines.absorb(output)
    this.#options.journal.record(this.row)
  }

  /** False when the run had already ended: only its first end counts. */
  finish(end: RunEnd): boolean {
    if (!this.isRunning) return false
    this.#options.onEnd(this, end)
    return true
  }

  /** Nobody waits for the run any more. */
  release(): void {
    this.#cancelDeadline()
    this.#options.active.delete(this.row)
  }
}

const DEFAULT_MINUTES = 20
const MINUTES_PER_BATTLE = 12
const MINUTES_WITHOUT_LIMIT = 24 * 60

/** How long an action may take, in milliseconds. */
export function deadlineFor({ action, arenaPolicy }: ActionRequest): number {
  const minutes = arenaPolicy ? minutesFor(arenaPolicy.battleLimit) : (actionRow(action).minutes ?? DEFAULT_MINUTES)
  return minutes * MINUTE_MS
}

function minutesFor(battles: number): number {
  return battles === 0 ? MINUTES_WITHOUT_LIMIT : Math.max(DEFAULT_MINUTES, MINUTES_PER_BATTLE * battles + 5)
}
