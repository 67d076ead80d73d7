import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import { actionRow } from '../../shared/actions.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { ProcessOutput } from '../engine/engine-process.ts'
import { OutputLines, type Reservation } from '../runs/output-lines.ts'
import type { ActionManager } from './actions.ts'
import { finishRun, type RunEnd } from './finish-run.ts'

const DEFAULT_MINUTES = 20
const MINUTES_PER_BATTLE = 12
const MINUTES_WITHOUT_LIMIT = 24 * 60

/** One run while a process of the engine works on it. */
export class ActiveRun {
  readonly row: ActionRun
  readonly lines: OutputLines
  readonly #manager: ActionManager
  readonly #deadlineMs: number
  #cancelDeadline = () => {}

  constructor(manager: ActionManager, row: ActionRun, request: ActionRequest, reservation: Reservation | null = null) {
    this.#manager = manager
    this.row = row
    this.lines = new OutputLines(row, reservation, manager.now)
    this.#deadlineMs = manager.options.deadlines?.[request.action] ?? deadlineFor(request)
    manager.active.set(row, this)
  }

  get isRunning(): boolean {
    return this.row.status === 'running'
  }

  /** `stop` ends the process that has the run now, and says so. */
  handTo(stop: () => string): void {
    this.#cancelDeadline = this.#manager.after(this.#deadlineMs, () => {
      const retirement = stop()
      this.finish({
        status: 'uncertain',
        says: `\nACTION_DEADLINE_EXCEEDED: the action did not finish within ${this.#deadlineMs} ms. ${retirement}; ownership remains tracked until process exit. The outcome is uncertain and nothing was retried.`,
      })
    })
  }

  hear(output: ProcessOutput): void {
    if (!this.isRunning) return
    this.lines.absorb(output)
    this.#manager.journal.record(this.row)
  }

  /** False when the run had already ended: only its first end counts. */
  finish(end: RunEnd): boolean {
    if (!this.isRunning) return false
    finishRun(this.#manager, this, end)
    return true
  }

  /** Nobody waits for the run any more. */
  release(): void {
    this.#cancelDeadline()
    this.#manager.active.delete(this.row)
  }
}

/** How long an action may take, in milliseconds. */
export function deadlineFor({ action, arenaPolicy }: ActionRequest): number {
  const minutes = arenaPolicy ? minutesFor(arenaPolicy.battleLimit) : (actionRow(action).minutes ?? DEFAULT_MINUTES)
  return minutes * MINUTE_MS
}

function minutesFor(battles: number): number {
  return battles === 0 ? MINUTES_WITHOUT_LIMIT : Math.max(DEFAULT_MINUTES, MINUTES_PER_BATTLE * battles + 5)
}
