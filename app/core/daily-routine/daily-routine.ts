import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import type { ActionManager, RoutineHooks } from '../actions/actions.ts'
import { type After, after as realAfter } from '../engine/after.ts'
import type { LiveArenaRuntime, PolicyRead } from '../live-arena/live-arena-runtime.ts'
import { validateDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { ActionSquads } from '../squad-gear/action-squads.ts'
import { AccountMemory } from './account-memory.ts'
import { chain } from './auto-chain.ts'
import { CursedCityChecks, type ReadCursedCityStatus } from './cursed-city-checks.ts'
import { startRoutine } from './explicit-start.ts'
import { pauseControl, pauseRoutine, releasePause, resumeRoutine } from './pause-and-resume.ts'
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
  /** Null where no game can be asked. */
  readCursedCityStatus: ReadCursedCityStatus | null
  now?: () => number
  after?: After
  /** The length of a minute of a pause. */
  pauseMinuteMs?: number
}

/** Whoever chooses what each started account does next. */
export function openDailyRoutine(options: DailyRoutineOptions) {
  const coordinator = new DailyRoutineCoordinator(options)
  options.actions.routine = coordinator
  return { coordinator, requests: routineRequests(coordinator), stop: () => coordinator.resetSession(null) }
}

/** Plays every started account, one task after the other, and remembers what it needs for that. */
export class DailyRoutineCoordinator implements RoutineHooks {
  readonly options: DailyRoutineOptions
  readonly now: () => number
  /** Accounts that were resumed since the core started; no stop ends that. */
  readonly resumed = new Set<number>()
  readonly cursedCity: CursedCityChecks
  readonly #after: After
  readonly #memories = new Map<number, AccountMemory>()

  constructor(options: DailyRoutineOptions) {
    this.options = options
    this.now = options.now ?? Date.now
    this.#after = options.after ?? realAfter
    this.cursedCity = new CursedCityChecks(options.readCursedCityStatus, this.now)
  }

  /** What the routine would do now, and what keeps it from that. Only a malformed request is refused. */
  status(request: unknown): RoutineStatus {
    return mirrorStatus(this, validateDailyPolicyRequest(request))
  }

  start(request: unknown): RoutineStatus {
    startRoutine(this, request)
    return this.status(request)
  }

  pause(request: unknown, preset?: unknown): RoutineStatus {
    pauseRoutine(this, request, preset)
    return this.status(request)
  }

  resume(request: unknown): RoutineStatus {
    resumeRoutine(this, request)
    return this.status(request)
  }

  /** The account may have work. */
  chain(accountId: number): void {
    chain(this, accountId)
  }

  /** The operator has changed something for the account. */
  wake(accountId: number): void {
    this.memoryOf(accountId).forgetFailures()
    this.chain(accountId)
  }

  /** Takes a new read of a client. */
  observeClient(client: ObservedClient): void {
    releasePause(this, client)
  }

  liveArenaSettings(accountId: number): PolicyRead {
    return readRoutinePolicies(this.options.settings, accountId).liveArena
  }

  resetSession(accountId: number | null): void {
    const accounts = accountId === null ? [...this.#memories.keys()] : [accountId]
    for (const id of accounts) {
      this.cancelRescan(id)
      this.#memories.delete(id)
    }
  }

  memoryOf(accountId: number): AccountMemory {
    const memory = this.#memories.get(accountId) ?? new AccountMemory()
    this.#memories.set(accountId, memory)
    return memory
  }

  armRescan(accountId: number, delay: number): void {
    this.cancelRescan(accountId)
    const cancel = this.#after(delay, () => this.chain(accountId))
    this.memoryOf(accountId).rescan = { at: this.now() + delay, cancel }
  }

  cancelRescan(accountId: number): void {
    const memory = this.memoryOf(accountId)
    memory.rescan?.cancel()
    memory.rescan = null
  }

  gateFacts(identity: AccountIdentity): GateFacts {
    const { actions, demo } = this.options
    const { pid, sessionId, accountId } = identity
    return {
      accountId,
      demo,
      isRunning: actions.accounts.running,
      isStarted: actions.accounts.isEnabled(accountId, pid, sessionId),
      isResumed: this.resumed.has(accountId),
      control: pauseControl(this, identity),
    }
  }
}
