import type { AccountIdentity } from '../../shared/observation.ts'
import type { PauseControl, RoutineStatus } from '../../shared/routine.ts'
import type { ActionManager } from '../actions/actions.ts'
import type { LiveArenaRuntime, PolicyRead } from '../live-arena/live-arena-runtime.ts'
import { validateDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { ObservationStore } from '../observation/observation.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { ActionSquads } from '../squad-gear/action-squads.ts'
import { routineRequests } from './requests.ts'
import type { GateFacts } from './routine-gates.ts'
import { readRoutinePolicies } from './routine-policies.ts'
import { mirrorStatus } from './status-mirror.ts'

export interface DailyRoutineOptions {
  demo: boolean
  store: ObservationStore
  actions: ActionManager
  settings: SettingsStores
  squads: ActionSquads
  /** Null in demo mode. */
  liveArena: LiveArenaRuntime | null
  now?: () => number
}

/** Whoever chooses what each started account does next. */
export function openDailyRoutine(options: DailyRoutineOptions) {
  const coordinator = new DailyRoutineCoordinator(options)
  return { coordinator, requests: routineRequests(coordinator), stop() {} }
}

/** Evaluates the activities of every account, and keeps what the routine must remember of each. */
export class DailyRoutineCoordinator {
  readonly options: DailyRoutineOptions
  readonly now: () => number
  /** Accounts that were resumed since the core started; no stop ends that. */
  readonly resumed = new Set<number>()

  constructor(options: DailyRoutineOptions) {
    this.options = options
    this.now = options.now ?? Date.now
  }

  /** What the routine would do now, and what keeps it from that. Only a malformed request is refused. */
  status(request: unknown): RoutineStatus {
    return mirrorStatus(this, validateDailyPolicyRequest(request))
  }

  liveArenaSettings(accountId: number): PolicyRead {
    return readRoutinePolicies(this.options.settings, accountId).liveArena
  }

  gateFacts(identity: AccountIdentity): GateFacts {
    const { actions, demo } = this.options
    const { pid, sessionId, accountId } = identity
    return {
      accountId,
      demo,
      isRunning: actions.running,
      isStarted: actions.accountEnabled(accountId, pid, sessionId),
      isResumed: this.resumed.has(accountId),
      control: this.control(identity),
    }
  }

  /** The account's pause, as one of its clients sees it. */
  control({ pid, accountId }: AccountIdentity): PauseControl {
    const { actions } = this.options
    const pause = actions.accountMode(accountId)
    if (!pause) return { mode: 'active', since: null, waiting: false }
    return { mode: pause.mode, since: pause.since, waiting: actions.ownedChildren(pid, accountId).length > 0 }
  }
}
