import type { ActionOutcome, ActionRun } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import { stamp } from '../../shared/time.ts'
import { inBackground } from '../engine/in-background.ts'
import type { ObservationStore } from '../observation/observation.ts'
import type { ActionJournal } from '../runs/action-journal.ts'
import { appendOutput, type OutputLines } from '../runs/output-lines.ts'
import { TERMINAL_VERDICTS } from '../runs/verdicts.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { AccountControls } from './account-control.ts'
import type { ActiveRun, RunEnd } from './active-run.ts'
import type { ChannelBlocks } from './channel-blocks.ts'
import { gearNote, gearReports, nextGearVisit } from './gear-visits.ts'
import type { PriorityReads } from './priority-reads.ts'
import type { RunOperations } from './run-operations.ts'
import type { UncertaintyHolds } from './uncertainty-holds.ts'

export interface FinishParts {
  store: ObservationStore
  journal: ActionJournal
  accounts: AccountControls
  operations: RunOperations
  holds: UncertaintyHolds
  reads: PriorityReads
  channels: ChannelBlocks
  settings: Pick<SettingsStores, 'gearSell'>
  now: () => number
  wake(accountId: number, pid: number): void
}

/** Writes down how a run ended, and sees to what follows from it. */
export function finishRun(parts: FinishParts, run: ActiveRun, { status, exitCode = null, says = '' }: RunEnd): void {
  const { row, lines } = run
  run.release()
  const outcome = outcomeFor(exitCode, lines)
  if (outcome) row.outcome = outcome
  Object.assign(row, { status, exitCode, finishedAt: stamp(parts.now()) })
  appendOutput(row, says)
  parts.operations.judge(row)
  if (status === 'uncertain' && !TERMINAL_VERDICTS.has(row.operationVerdict ?? '')) parts.holds.hold(row)
  inBackground('end of a run', record(parts, row))
  noteEnd(parts, row, lines)
  parts.reads.followUp(row)
  seeToGear(parts, row, lines.gearRewards)
  parts.wake(row.accountId, row.pid)
}

/** A row that could not be written stays in memory, and reaches the disk with the account's next one. */
async function record(parts: FinishParts, row: ActionRun): Promise<void> {
  const { store, journal } = parts
  try {
    await (isQuietGearCheck(row) ? journal.remove(row) : journal.storeSoon(row))
  } catch (error) {
    store.tell(row.pid, 'change', `ACTION_JOURNAL_PERSIST_FAILED: ${messageOf(error)}`)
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

function noteEnd(parts: FinishParts, row: ActionRun, { channelRefusal }: OutputLines): void {
  const { action, status, outcome } = row
  for (const report of gearReports(row)) if (report.state === 'sold') note(parts.store, row, gearNote(report))
  if (channelRefusal && outcome === channelRefusal) {
    const { error } = channelRefusal
    parts.channels.defer(row, error)
    note(parts.store, row, `${action} could not start. ${error.message} Corva will check again when work is eligible.`)
  } else if (status === 'not-executed' && outcome && 'error' in outcome)
    note(parts.store, row, `${action}: not executed. ${outcome.error.message}`)
  else if (action !== 'post-fight-gear-sell' || status !== 'succeeded') note(parts.store, row, `${action}: ${status}`)
}

function seeToGear(parts: FinishParts, row: ActionRun, won: number): void {
  const { accountId, pid, sessionId, finishedAt } = row
  const { accounts, settings } = parts
  const { gearSell } = settings
  for (const { state, items } of gearReports(row))
    if ((state === 'sold' || state === 'kept-all') && items.length > 0)
      try {
        gearSell.appendHistory(accountId, items, finishedAt as string)
      } catch (error) {
        console.error('history of sold gear:', messageOf(error))
      }
  const control = accounts.of(accountId)
  const canVisit = accounts.isEnabled(accountId, pid, sessionId) && gearSell.isEnabledWithValidFile(accountId)
  if (canVisit) control.gearVisit = nextGearVisit(row, won, control.gearVisit)
  else if (control.gearVisit?.runId === row.id) control.gearVisit = null
}

/** An event that also goes to the recording, with the run. */
export function note(store: ObservationStore, run: ActionRun, message: string): void {
  store.tell(run.pid, 'change', message)
  store.write({ kind: 'action', ...run, message })
}
