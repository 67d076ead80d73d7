import { messageOf } from '../../shared/message-of.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineOperationHold, RoutineSelection, RoutineStatus } from '../../shared/routine.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { authorizeDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { HoldRow } from '../runs/operation-hold-scope.ts'
import type { DailyRoutineCoordinator } from './daily-routine.ts'
import { evaluateRoutine } from './objective-selection.ts'
import { gatherFacts } from './routine-facts.ts'
import { accountStopped, answersOf, botStopped, demoMode, neverResumed, pauseReason } from './routine-gates.ts'
import { type RoutinePolicies, readRoutinePolicies } from './routine-policies.ts'

/** In the order in which the operator reads them. */
const gates = [botStopped, accountStopped, demoMode, pauseReason, neverResumed]

/** What one account looks like once its client is known. */
type AccountView = Pick<
  RoutineStatus,
  | 'busyRunning'
  | 'operationHolds'
  | 'policy'
  | 'selection'
  | 'advancedQuestAreas'
  | 'activities'
  | 'backgroundAction'
  | 'reasons'
  | 'notices'
>

/** Reports what a start would do now. It never starts anything. */
export function mirrorStatus(routine: DailyRoutineCoordinator, identity: AccountIdentity): RoutineStatus {
  const { actions, demo } = routine.options
  const { accountId } = identity
  const gateFacts = routine.gateFacts(identity)
  const view = viewAccount(routine, identity)
  const reasons = [...answersOf(gates, gateFacts), ...view.reasons]
  return {
    ...identity,
    demo,
    ...view,
    ready: reasons.length === 0,
    reasons,
    queued: actions.queuedCount(accountId, 'routine'),
    resumeRequired: !gateFacts.isResumed,
    chain: { nextScanAt: null, lastDispatch: null },
    control: gateFacts.control,
    run: null,
  }
}

function viewAccount(routine: DailyRoutineCoordinator, identity: AccountIdentity): AccountView {
  const { store } = routine.options
  try {
    authorizeDailyPolicyRequest(identity, { clients: store.clients, now: routine.now() })
  } catch (error) {
    return { ...unknown, reasons: [messageOf(error)] }
  }
  const snapshot = okSnapshot(store.clients.get(identity.pid)?.result ?? null) as SnapshotEnvelope
  return viewSnapshot(routine, identity, snapshot)
}

const unknown: AccountView = {
  busyRunning: false,
  operationHolds: [],
  policy: null,
  selection: null,
  advancedQuestAreas: null,
  activities: {},
  backgroundAction: null,
  reasons: [],
  notices: [],
}

function viewSnapshot(
  routine: DailyRoutineCoordinator,
  identity: AccountIdentity,
  snapshot: SnapshotEnvelope,
): AccountView {
  const { actions, settings } = routine.options
  const { pid, accountId } = identity
  const policies = readRoutinePolicies(settings, accountId)
  const holds = actions.holds.rows(accountId)
  const account = snapshot.state.Account as SnapshotAccount
  const facts = gatherFacts({ routine, identity, snapshot, account, policies, holds })
  const { selection } = evaluateRoutine(facts)
  const { 'Daily quests': dailyQuests, ...areas } = areaSwitches(policies)
  return {
    busyRunning: actions.journal.runningRuns(pid, accountId).length > 0,
    operationHolds: holds.map(operationHold),
    policy: policies.daily,
    selection,
    advancedQuestAreas: { ...areas, 'Gear Selling': settings.gearSell.settings(accountId).enabled },
    activities: {},
    backgroundAction: facts.background?.mode === 'account' ? facts.background.action : null,
    reasons: [actions.actionBuildBlock(snapshot), ...workReasons(selection)].filter(reason => reason !== null),
    notices: [],
  }
}

/** Why there is no work; none when there is some. */
function workReasons(selection: RoutineSelection): string[] {
  if (selection.state === 'ready') return []
  return [selection, ...selection.skipped].map(({ state, cause }) =>
    state === 'complete' ? `DAILY_ROUTINE_NO_WORK: ${cause}` : `DAILY_ROUTINE_NO_SUPPORTED_WORK: ${cause}`,
  )
}

function operationHold(row: HoldRow): RoutineOperationHold {
  const { id, action, targetKey, targetStageId, verdict, reason } = row
  const account = id.startsWith('restart:') ? 'post-stop-read' : 'store'
  return {
    kind: action === '*' ? account : 'target',
    action,
    target: targetKey ?? (targetStageId == null ? null : `stage:${targetStageId}`),
    pendingGame: verdict === 'pending-game',
    reason: reason || 'Unverified operation',
  }
}

/** Which areas take part; null where that can't be known. */
export function areaSwitches(
  policies: RoutinePolicies,
): Record<Exclude<RunOrderArea, 'Campaign quest'>, boolean | null> {
  const { daily, demonLord, runOrder, liveArena } = policies
  const hasDemonLord = runOrder.enabled['Demon Lord'] === true
  return {
    'Daily quests': daily?.dailyQuestsEnabled ?? null,
    'Classic Arena': daily?.arenaFarmingEnabled ?? null,
    'Tag Team Arena': policies.tagArena?.enabled ?? null,
    'Live Arena': 'error' in liveArena ? null : liveArena.enabled,
    'Demon Lord': hasDemonLord && !demonLord ? null : hasDemonLord,
    'Doom Tower': policies.doomTower?.progressionEnabled ?? null,
    'Iron Twins': policies.ironTwins?.enabled ?? null,
    'Grim Forest': policies.grimForest?.enabled ?? null,
    'Cursed City (Sintranos)': policies.cursedCity?.enabled ?? null,
    'Faction Wars': policies.factionWars?.enabled ?? null,
    'Dungeons & keeps': policies.dungeons?.enabled ?? null,
    Forge: policies.forge?.enabled ?? null,
  }
}
