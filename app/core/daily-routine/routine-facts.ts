import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { showsView } from '../../shared/snapshot/reading.ts'
import type { QuestRow, SnapshotAccount, SnapshotEnvelope, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import type { ActionManager } from '../actions/actions.ts'
import { liveClientContradictsHandoff, pendingBackgroundHandoff } from '../runs/background-runs.ts'
import { type HoldKeys, type HoldRow, holdKeysFrom } from '../runs/operation-hold-scope.ts'
import type { SettingsStores } from '../settings/stores.ts'
import { demonLordDamageHold } from './areas/demon-lord-hold.ts'
import type { DailyRoutineCoordinator, DailyRoutineOptions } from './daily-routine.ts'
import { type EngineRecords, type RoutinePolicies, readEngineRecords } from './routine-policies.ts'
import type { RoutineRow } from './routine-tasks.ts'

/** Everything from which the routine chooses what one account does next. */
export interface RoutineFacts extends AccountSample {
  policies: RoutinePolicies
  records: EngineRecords
  /** The account's runs, oldest first. */
  runs: AccountRuns
  /** What waits until an uncertain result is settled. */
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

/** Where the facts come from, apart from the sample. */
interface Sources {
  routine: DailyRoutineCoordinator
  identity: AccountIdentity
  snapshot: SnapshotEnvelope
  policies: RoutinePolicies
  holds: readonly HoldRow[]
}

export function gatherFacts({ routine, identity, snapshot, policies, holds }: Sources): RoutineFacts {
  const { actions, settings, squads } = routine.options
  const { accountId } = identity
  const now = routine.now()
  const runs = runsOf(actions, identity)
  return {
    ...readSample(snapshot, now),
    policies,
    records: readEngineRecords(settings, policies, accountId, now),
    runs,
    holdKeys: holdKeysFrom(holds),
    background: backgroundHold(runs.session, accountId, snapshot),
    arenaHistory: policies.classicArena ? arenaHistory(routine.options, accountId) : [],
    demonLordHeld: isDemonLordHeld(settings, policies, accountId, runs.session),
    cursedCityReady: false,
    liveArena: null,
    previewLiveArena: () => null,
    screenSince: now,
    isDeferred: () => false,
    squadGearBlock: row => squads.squadGearBlock(accountId, row),
  }
}

function runsOf(actions: ActionManager, { pid, sessionId, accountId }: AccountIdentity): AccountRuns {
  const isOwn = (run: ActionRun) => run.accountId === accountId
  const session = actions.sessionRuns().filter(isOwn)
  return {
    all: actions.runs.filter(isOwn),
    session,
    client: session.filter(run => run.pid === pid && run.sessionId === sessionId),
  }
}

/** A history that can't be read keeps no opponent back. */
function arenaHistory({ actions, settings }: DailyRoutineOptions, accountId: number): ClassicArenaHistoryRow[] {
  const startedAt = instantOf(actions.activationStart(accountId))
  try {
    const battles = settings.classicArena.history(accountId)
    return battles.slice(battles.findLastIndex(({ finishedAt }) => instantOf(finishedAt) < startedAt) + 1)
  } catch {
    return []
  }
}

function isDemonLordHeld(
  { demonLord: store }: SettingsStores,
  { demonLord: policy, runOrder }: RoutinePolicies,
  accountId: number,
  runs: readonly ActionRun[],
): boolean {
  const isOn = policy && runOrder.enabled['Demon Lord']
  return isOn ? demonLordDamageHold({ store, accountId, runs, isCumulative: policy.useCumulativeDamage }) : false
}

function backgroundHold(
  runs: readonly ActionRun[],
  accountId: number,
  snapshot: SnapshotEnvelope,
): BackgroundHold | null {
  const handoff = pendingBackgroundHandoff(runs, accountId)
  if (!handoff) return null
  const { action, runId } = handoff
  return {
    mode: liveClientContradictsHandoff(handoff, snapshot, runs, accountId) ? 'action' : 'account',
    action,
    runId,
  }
}
