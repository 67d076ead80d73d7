import type { ActionRun, BackgroundResolutionFrame, SummaryEvent } from '../../shared/action-runs.ts'
import { BACKGROUND_STARTS, FOREGROUND_ONLY_ACTIONS } from '../../shared/actions.ts'
import { ACTIVE_BATTLE_VIEWS, isBattleResult } from '../../shared/navigation-views.ts'
import { fits, having, integerIn, oneOf, string } from '../../shared/shape.ts'
import { activeScreens, isValidated } from '../../shared/snapshot/reading.ts'
import type { DoomTowerBackground, SnapshotEnvelope, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import {
  type HandoffEntry,
  liveClientContradictsHandoff,
  pendingBackgroundHandoff,
  provesAllSettled,
  resolutionsOf,
} from '../runs/background-runs.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import type { IronTwinsPickup, RepeatReport } from './evidence-context.ts'

/*
 * The game keeps reports of battles that it fought on its own until somebody collects them.
 */

type Runs = readonly Readonly<ActionRun>[]

/** What one look at an account finds of such battles. */
export interface GameReports {
  /** Null while the screens cannot be relied on. */
  state: SnapshotState | null
  /** What this bot session has left to the game, and nobody has collected. */
  handoff: HandoffEntry | null
  /** Whether somebody has to collect it: not where the game shows that there is nothing. */
  awaitsPickup: boolean
  /** Every run that collected rewards. */
  pickups: Runs
}

interface Sources {
  accountId: number
  snapshot: SnapshotEnvelope | null
  runs: Runs
  /** Those of the present activation. What was handed off before may have been collected by hand. */
  sessionRuns: Runs
}

export function gameReports({ accountId, snapshot, runs, sessionRuns }: Sources): GameReports {
  const handoff = pendingBackgroundHandoff(sessionRuns, accountId)
  return {
    state: validReconcileViews(accountId, snapshot),
    handoff,
    awaitsPickup: handoff !== null && !liveClientContradictsHandoff(handoff, snapshot, sessionRuns, accountId),
    pickups: runs.filter(
      run => run.accountId === accountId && run.action === 'multibattle-rewards' && run.status === 'succeeded',
    ),
  }
}

const FORTRESS_ENERGY = 20

/** What the sample shows of the account, when its screens can be relied on. */
export function validReconcileViews(accountId: number, snapshot: SnapshotEnvelope | null): SnapshotState | null {
  const state = snapshot?.state
  if (!state || !isValidated(state) || state.Account?.AccountId !== accountId) return null
  return state.ViewsError === null && state.Views && !Number.isNaN(instantOf(state.StartedUtc)) ? state : null
}

export function showsBattleOrResult(state: SnapshotState): boolean {
  return activeScreens(state).some(screen => ACTIVE_BATTLE_VIEWS.has(screen) || isBattleResult(screen))
}

/** Whether the game shows a report that waits. Without a run, the slot shows what is left of one that was collected. */
export function showsReport(slot: DoomTowerBackground | null | undefined): boolean {
  return slot ? (slot.Collectable ?? (slot.RunId !== null && slot.StateId >= 2)) : false
}

/** After a restart of the game the slot can look idle, while its counts still name a finished run. */
export function mayKeepReport(slot: DoomTowerBackground | null | undefined): boolean {
  if (!slot || slot.Collectable !== null) return showsReport(slot)
  return showsReport(slot) || (slot.RunId !== null && slot.StateId === 0 && Boolean(slot.CompletedBattles))
}

/** Whether the game still fights on its own, or may have a report of it. */
export function pendingBackgroundLeg(slot: DoomTowerBackground | null | undefined): boolean {
  return slot?.StateId === 1 || mayKeepReport(slot)
}

/** Whether no report can still turn up that would tell how the operation ended. */
export function operationReportAbsent(operation: OperationRecord, { state, handoff, pickups }: GameReports): boolean {
  const { action, runId, target } = operation
  if (!state || showsBattleOrResult(state)) return false
  const isBossFight = action === 'doom-tower-progression' && target.stageId !== undefined && target.stageId % 10 === 0
  if (!runId && (FOREGROUND_ONLY_ACTIONS.has(action) || isBossFight)) return true
  if (action.startsWith('doom-tower-')) return isTowerSlotIdle(state)
  if (!BACKGROUND_STARTS.has(action) || handoff) return false
  return pickups.some(run => provesAllSettled(run) && instantOf(run.startedAt) >= instantOf(state.StartedUtc))
}

function isTowerSlotIdle({ Account }: SnapshotState): boolean {
  const tower = Account?.DoomTower
  if (tower?.Error !== null) return false
  if (!tower.Background) return true
  const { StateId, Collectable, RunId, CompletedBattles, WonBattles } = tower.Background
  if (StateId === 1 || Collectable === false) return StateId !== 1
  return StateId <= 2 && RunId === null && CompletedBattles === null && WonBattles === null
}

const pickupSummary = having({
  periodId: string,
  botSession: string,
  processStartedUtc: string,
  runId: string,
  stageId: integerIn(1),
  observedSpend: integerIn(0),
  energyBefore: integerIn(0),
  energyAfter: integerIn(0),
})

/** The collected rewards of an Iron Twins operation: fights cost energy, whether they were won or not. */
export function ironTwinsPickup(operation: OperationRecord, { pickups }: GameReports): IronTwinsPickup | null {
  const { periodId, botSession, processStartedUtc, runId, createdAt } = operation
  const isOfOperation = (summary: SummaryEvent): summary is SummaryEvent & IronTwinsPickup =>
    summary.kind === 'iron-twins-pickup' &&
    fits(pickupSummary, summary) &&
    summary.periodId === periodId &&
    summary.botSession === botSession &&
    instantOf(summary.processStartedUtc) === instantOf(processStartedUtc) &&
    (!runId || summary.runId === runId) &&
    summary.energyBefore - summary.energyAfter >= FORTRESS_ENERGY
  return (
    pickups
      .filter(run => run.startedAt >= createdAt)
      .flatMap(run => run.summaries ?? [])
      .find(isOfOperation) ?? null
  )
}

const repeatSummary = having({
  kind: oneOf('doom-tower-silver'),
  stageId: integerIn(1),
  wonBattles: integerIn(0),
  completedBattles: integerIn(0),
})

/** How the game's repeats of a boss ended, once they were collected. */
export function repeatReport({ runId, target }: OperationRecord, { pickups }: GameReports): RepeatReport | null {
  if (!runId) return null
  const isCollected = (frame: BackgroundResolutionFrame) =>
    frame.action === 'multibattle-rewards' && frame.runId === runId && frame.accounting === 'settled'
  const collected = pickups.filter(run => resolutionsOf(run).some(isCollected))
  for (const summary of collected.flatMap(run => run.summaries ?? []))
    if (fits(repeatSummary, summary) && (target.stageId ?? summary.stageId) === summary.stageId) return summary
  return null
}
