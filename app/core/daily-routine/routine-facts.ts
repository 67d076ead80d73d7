import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { showsView } from '../../shared/snapshot/reading.ts'
import type { QuestRow, SnapshotAccount, SnapshotEnvelope, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import type { HoldKeys, HoldRow } from '../runs/operation-hold-scope.ts'
import type { EngineRecords, RoutinePolicies } from './routine-policies.ts'
import type { RoutineRow } from './routine-tasks.ts'

/** Everything from which the routine chooses what one account does next. */
export interface RoutineFacts extends AccountSample {
  policies: RoutinePolicies
  records: EngineRecords
  /** The account's runs, oldest first. */
  runs: AccountRuns
  /** What waits until an uncertain result is settled, and by what keys tasks know it. */
  holds: readonly HoldRow[]
  holdKeys: HoldKeys
  /** Battles that the game fights by itself, and whose rewards are still to be collected. */
  background: BackgroundHold | null
  /** Battles of the Classic Arena since the account was started. */
  arenaHistory: readonly ClassicArenaHistoryRow[]
  /** A key missed its damage: the operator has to look at it before another one is spent. */
  demonLordHeld: boolean
  /** The Cursed City was seen to have work that needs no key. */
  cursedCityReady: boolean
  /** What the Live Arena would do next; null where nothing drives it. */
  liveArena: RoutineRow | null
  /** The same for another sample of the account; nothing is remembered of it. */
  previewLiveArena(snapshot: SnapshotEnvelope): RoutineRow | null
  /** Since when the client shows the same screens. */
  screenSince: number
  /** Whether the task has to wait for its next try. */
  isDeferred(row: RoutineRow): boolean
  /** Why the task can't have its team and gear. */
  squadGearBlock(row: RoutineRow): string | null
}

/** One sample, as every area reads it. */
export interface AccountSample {
  now: number
  capturedAt: number
  snapshot: SnapshotEnvelope
  state: SnapshotState
  account: SnapshotAccount
  /** The whole list; null when it could not be read, or was cut. */
  quests: QuestRow[] | null
  /** The Bastion is on the screen, and whatever else is there could be read. */
  atBastion: boolean
}

export interface AccountRuns {
  /** Of the last day, whoever started them. */
  all: readonly ActionRun[]
  /** Since the account was started. */
  session: readonly ActionRun[]
  /** Of those, the ones on the client that shows the account now. */
  client: readonly ActionRun[]
}

export interface BackgroundHold {
  /** `action`: the game shows no such battle any more, so only the action that began it waits. */
  mode: 'account' | 'action'
  action: ActionName
  runId: string
}

const BASTION = new Set(['VillageContext'])

/** The account must have been identified. */
export function readSample(snapshot: SnapshotEnvelope, now: number): AccountSample {
  const { state, captured_utc } = snapshot
  const { Quests, QuestsError } = state
  const isWhole = QuestsError === null && Quests?.TotalCount === Quests?.Quests.length
  return {
    now,
    capturedAt: instantOf(captured_utc),
    snapshot,
    state,
    account: state.Account as SnapshotAccount,
    quests: isWhole && Quests ? Quests.Quests : null,
    atBastion: showsView(state, BASTION),
  }
}
