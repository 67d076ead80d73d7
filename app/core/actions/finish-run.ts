import type { ActionOutcome, ActionRun, RunStatus } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import { inBackground } from '../engine/in-background.ts'
import { appendOutput, type OutputLines } from '../runs/output-lines.ts'
import { TERMINAL_VERDICTS } from '../runs/verdicts.ts'
import type { ActionManager } from './actions.ts'
import type { ActiveRun } from './active-run.ts'
import { gearNote, gearReports, nextGearVisit } from './gear-visits.ts'

export interface RunEnd {
  status: Exclude<RunStatus, 'running'>
  /** None when the run ended in another way than by itself. */
  exitCode?: number | null
  /** Closes its output. */
  says?: string
}

const UNVERIFIED = '\nCommand did not verify success. Check the game state in game; nothing was retried.'

/** What an exit code of the engine means; null when there was none. */
export function endFor(exitCode: number | null): RunEnd {
  if (exitCode === 0) return { status: 'succeeded', exitCode }
  if (exitCode === 3) return { status: 'not-executed', exitCode }
  return { status: 'uncertain', exitCode, says: UNVERIFIED }
}

/** Writes down how a run ended, and sees to what follows from it. */
export function finishRun(
  manager: ActionManager,
  run: ActiveRun,
  { status, exitCode = null, says = '' }: RunEnd,
): void {
  const { row, lines } = run
  run.release()
  const outcome = outcomeFor(exitCode, lines)
  if (outcome) row.outcome = outcome
  Object.assign(row, { status, exitCode, finishedAt: manager.time() })
  appendOutput(row, says)
  manager.operations.judge(row)
  if (status === 'uncertain' && !TERMINAL_VERDICTS.has(row.operationVerdict ?? '')) manager.holds.hold(row)
  inBackground('end of a run', record(manager, row))
  noteEnd(manager, row, lines)
  manager.reads.followUp(row)
  seeToGear(manager, row, lines.gearRewards)
  manager.wake(row.accountId, row.pid)
}

/** A row that could not be written stays in memory, and reaches the disk with the account's next one. */
async function record(manager: ActionManager, row: ActionRun): Promise<void> {
  const { journal } = manager
  try {
    await (isQuietGearCheck(row) ? journal.remove(row) : journal.storeSoon(row))
  } catch (error) {
    manager.tell(row.pid, 'change', `ACTION_JOURNAL_PERSIST_FAILED: ${messageOf(error)}`)
  }
}

/** A result must come with success, a failure without it; what does not fit proves nothing. */
function outcomeFor(exitCode: number | null, { outcome, channelRefusal }: OutputLines): ActionOutcome | null {
  if (exitCode === 3 && channelRefusal) return channelRefusal
  if (!outcome) return null
  const fits = 'result' in outcome ? exitCode === 0 : exitCode === 1 || exitCode === 3
  return fits ? outcome : null
}

/** A look at new gear after which nothing was sold is not worth a row. */
function isQuietGearCheck(row: ActionRun): boolean {
  const isCheck = row.action === 'post-fight-gear-sell' && row.status === 'succeeded'
  return isCheck && gearReports(row).every(({ state }) => state !== 'sold')
}

function noteEnd(manager: ActionManager, row: ActionRun, { channelRefusal }: OutputLines): void {
  const { action, status, outcome } = row
  for (const report of gearReports(row)) if (report.state === 'sold') manager.note(row, gearNote(report))
  if (channelRefusal && outcome === channelRefusal) {
    const { error } = channelRefusal
    manager.channels.defer(row, error)
    manager.note(row, `${action} could not start. ${error.message} Corva will check again when work is eligible.`)
  } else if (status === 'not-executed' && outcome && 'error' in outcome)
    manager.note(row, `${action}: not executed. ${outcome.error.message}`)
  else if (action !== 'post-fight-gear-sell' || status !== 'succeeded') manager.note(row, `${action}: ${status}`)
}

function seeToGear(manager: ActionManager, row: ActionRun, won: number): void {
  const { accountId, pid, sessionId, finishedAt } = row
  const { gearSell } = manager.options.settings
  for (const { state, items } of gearReports(row))
    if ((state === 'sold' || state === 'kept-all') && items.length > 0)
      try {
        gearSell.appendHistory(accountId, items, finishedAt as string)
      } catch (error) {
        console.error('history of sold gear:', messageOf(error))
      }
  const control = manager.accounts.of(accountId)
  const canVisit = manager.accountEnabled(accountId, pid, sessionId) && gearSell.isEnabledWithValidFile(accountId)
  if (canVisit) control.gearVisit = nextGearVisit(row, won, control.gearVisit)
  else if (control.gearVisit?.runId === row.id) control.gearVisit = null
}
