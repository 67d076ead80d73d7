import type { ActionRun } from '../../shared/action-runs.ts'
import { instantOf } from '../../shared/time.ts'

/** A step that was handed out, and between which instants its run must lie. */
interface HandedOutStep {
  accountId: number
  pid: number
  /** How its target key begins. */
  key: string
  since: number
  before: number
}

/** Whether a run of the step ended, and provably changed nothing in the game. */
export function wasRefused(runs: readonly ActionRun[], step: HandedOutStep): boolean {
  return runs.some(run => {
    const [startedAt, finishedAt] = [instantOf(run.startedAt), instantOf(run.finishedAt)]
    return (
      run.accountId === step.accountId &&
      run.pid === step.pid &&
      run.action === 'live-arena-match' &&
      (run.status === 'not-executed' || (run.status === 'failed' && run.provablyUnsubmitted === true)) &&
      run.targetKey?.startsWith(step.key) === true &&
      startedAt >= step.since &&
      finishedAt >= startedAt &&
      finishedAt < step.before
    )
  })
}
