import type { RoutineStatus } from '../../shared/routine.ts'
import type { ActionManager, RoutineHooks } from '../actions/actions.ts'
import { type After, after as realAfter } from '../engine/after.ts'
import type { LiveArenaRuntime, PolicyRead } from '../live-arena/live-arena-runtime.ts'
import { validateDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { ActionSquads } from '../squad-gear/action-squads.ts'
import { AccountMemories } from './account-memory.ts'
import { type ChainParts, chain } from './auto-chain.ts'
import { CursedCityChecks, type ReadCursedCityStatus } from './cursed-city-checks.ts'
import { type StartParts, startRoutine } from './explicit-start.ts'
import { Pauses } from './pauses.ts'
import { routineRequests } from './requests.ts'
import { readRoutinePolicies } from './routine-policies.ts'
import { mirrorStatus, type StatusParts } from './status-mirror.ts'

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

/** Plays every started account, one task after the other. What it does stands in its parts. */
export class DailyRoutineCoordinator implements RoutineHooks {
  readonly parts: ChainParts & StartParts & StatusParts

  constructor(options: DailyRoutineOptions) {
    const { now = Date.now, after = realAfter, readCursedCityStatus } = options
    const memories = new AccountMemories({ now, after, look: accountId => this.chain(accountId) })
    const common = { ...options, now, memories }
    const cursedCity = new CursedCityChecks(readCursedCityStatus, options.now)
    this.parts = { ...common, cursedCity, pauses: new Pauses(common) }
  }

  /** What the routine would do now, and what keeps it from that. Only a malformed request is refused. */
  status(request: unknown): RoutineStatus {
    return mirrorStatus(this.parts, validateDailyPolicyRequest(request))
  }

  start(request: unknown): RoutineStatus {
    startRoutine(this.parts, request)
    return this.status(request)
  }

  pause(request: unknown, preset?: unknown): RoutineStatus {
    this.parts.pauses.pause(request, preset)
    return this.status(request)
  }

  resume(request: unknown): RoutineStatus {
    this.parts.pauses.resume(request)
    return this.status(request)
  }

  /** The account may have work. */
  chain(accountId: number): void {
    chain(this.parts, accountId)
  }

  /** The operator has changed something for the account. */
  wake(accountId: number): void {
    this.parts.memories.of(accountId).forgetFailures()
    this.chain(accountId)
  }

  /** Takes a new read of a client. */
  observeClient(client: ObservedClient): void {
    this.parts.pauses.observeClient(client)
  }

  liveArenaSettings(accountId: number): PolicyRead {
    return readRoutinePolicies(this.parts.settings, accountId).liveArena
  }

  resetSession(accountId: number | null): void {
    this.parts.memories.forget(accountId)
  }
}
