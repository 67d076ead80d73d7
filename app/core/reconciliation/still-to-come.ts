import type { ActionRun } from '../../shared/action-runs.ts'
import { BACKGROUND_STARTS } from '../../shared/actions.ts'
import { ACTIVE_BATTLE_VIEWS } from '../../shared/navigation-views.ts'
import { showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf, MINUTE_MS, toIso } from '../../shared/time.ts'
import { resolutionsOf } from '../runs/background-runs.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { type GameReports, operationReportAbsent, pendingBackgroundLeg, showsBattleOrResult } from './game-reports.ts'

type Run = Readonly<ActionRun>

/** Nothing more comes of a run after this time. Before, what it left open is not given up. */
export const SETTLING_MS = 5 * MINUTE_MS

/** Also a late game shows within this time what it was paid for. Before, nothing of the same kind is begun. */
export const EFFECT_SHOWS_MS = 30_000

/** The last battle in front of the player, by the times of the samples; each is empty while there was none. */
export interface FrontBattle {
  /** The last sample before it. */
  after: string
  seenAt: string
  /** The last sample without any. */
  restAt: string
}

const NO_BATTLE: FrontBattle = { after: '', seenAt: '', restAt: '' }

/** To be asked with every sample of an account. */
export function followBattle(last = NO_BATTLE, { state, captured_utc }: SnapshotEnvelope): FrontBattle {
  if (!state.Views) return last
  if (!showsView(state, ACTIVE_BATTLE_VIEWS)) return { ...last, restAt: captured_utc }
  return { ...last, seenAt: captured_utc, ...(last.restAt > last.seenAt && { after: last.restAt }) }
}

/** When the work of a run ended: the battle that was there when it did goes on without the engine. */
export function endOfWork(finishedAt: string, { after, seenAt } = NO_BATTLE): string {
  return after <= finishedAt && seenAt > finishedAt ? seenAt : finishedAt
}

/** What could still tell of an operation, or change the game on its behalf. */
interface Surroundings {
  snapshot: SnapshotEnvelope | null
  reports: GameReports
  /** A process of the engine that worked for the account or its client is still to end. */
  hasProcess: boolean
  battle?: FrontBattle
  backAt?: string
}

/** For how long the game could show what ended then. It sleeps with its machine, up to the sample of `backAt`. */
export function timeToShow({ captured_utc }: SnapshotEnvelope, end: string | null, backAt = ''): number {
  return instantOf(captured_utc) - instantOf(end && backAt > end ? backAt : end)
}

/** Whether nothing can come of an open operation any more, so that it may be given up. */
export function isOver(operation: OperationRecord, run: Run | undefined, surroundings: Surroundings): boolean {
  const { snapshot, reports, hasProcess, backAt } = surroundings
  const { state, awaitsPickup } = reports
  if (!snapshot || !state) return false
  const timeGiven = timeToShow(snapshot, endOf(operation, run, surroundings), backAt)
  if (!(timeGiven >= 0)) return false
  // With its process the game has lost all of which it keeps no report.
  if (isSameProcess(operation, snapshot) === false) return operationReportAbsent(operation, reports)
  if (hasProcess || showsBattleOrResult(state)) return false
  const tower = state.Account?.DoomTower
  if (awaitsPickup || pendingBackgroundLeg(tower?.Background)) return false
  if (BACKGROUND_STARTS.has(operation.action) && tower?.Error !== null) return false
  return timeGiven >= SETTLING_MS
}

/** Whether the sample shows the game process that the operation was sent to; null when it does not tell. */
export function isSameProcess(operation: OperationRecord, snapshot: SnapshotEnvelope | null): boolean | null {
  if (!snapshot) return null
  if (snapshot.pid !== operation.pid) return false
  const started = toIso(snapshot.state.StartedUtc)
  return started === null ? null : started === operation.processStartedUtc
}

/** What the game fought on its own ends for the account when it is collected. */
function endOf(operation: OperationRecord, run: Run | undefined, { reports, battle }: Surroundings): string {
  const { runId, submittedAt, createdAt } = operation
  const collection =
    runId && reports.pickups.findLast(pickup => resolutionsOf(pickup).some(frame => frame.runId === runId))
  return endOfWork((collection || run)?.finishedAt ?? submittedAt ?? createdAt, battle)
}
