import { messageOf } from '../../shared/message-of.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { PauseControl } from '../../shared/routine.ts'
import { either, fits, oneOf } from '../../shared/shape.ts'
import { accountOf, isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'
import { instantOf, MINUTE_MS, stamp } from '../../shared/time.ts'
import { authorizeDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { ObservedClient } from '../observation/observation.ts'
import type { DailyRoutineCoordinator } from './daily-routine.ts'

/** A pause ends with the first read of this client that is newer than `after`. */
export interface PauseRelease {
  identity: AccountIdentity
  after: number
  /** The end of a timed pause; else the operator pressed Resume. */
  isTimed: boolean
}

const pausePreset = either(oneOf('until-resumed'), oneOf(5, 15, 30, 60))

/** Nothing new is started for the account; what runs goes on to its end. */
export function pauseRoutine(
  routine: DailyRoutineCoordinator,
  request: unknown,
  preset: unknown = 'until-resumed',
): void {
  if (!fits(pausePreset, preset))
    throw new Error('DAILY_ROUTINE_PAUSE_PRESET_INVALID: Choose 5, 15, 30, 60 minutes or Until Resumed.')
  const { actions, pauseMinuteMs = MINUTE_MS } = routine.options
  const identity = admit(routine, request)
  const { pid, sessionId, accountId } = identity
  const now = routine.now()
  actions.accounts.pause(accountId, { pid, sessionId, since: stamp(now) })
  const memory = routine.memoryOf(accountId)
  routine.cancelRescan(accountId)
  const isTimed = typeof preset === 'number' && actions.accounts.isEnabled(accountId)
  memory.release = isTimed ? { identity, after: now + preset * pauseMinuteMs, isTimed } : null
}

/** The pause ends once the game was read anew. Also opens the routine for the first time after a launch. */
export function resumeRoutine(routine: DailyRoutineCoordinator, request: unknown): void {
  const { actions } = routine.options
  const identity = admit(routine, request)
  const { pid, accountId } = identity
  if (actions.isBusy(pid, accountId))
    throw new Error(
      'DAILY_ROUTINE_ACCOUNT_BUSY: an action is still running or a process is still owned; wait for it to finish before Resume.',
    )
  const memory = routine.memoryOf(accountId)
  const isAsked = memory.release?.isTimed === false && isSameClient(memory.release, identity)
  if (actions.accounts.mode(accountId) && !isAsked) memory.release = { identity, after: routine.now(), isTimed: false }
  routine.resumed.add(accountId)
}

/** Ends the pause whose time has come, now that the client was read. */
export function releasePause(routine: DailyRoutineCoordinator, client: ObservedClient): void {
  const { actions, store } = routine.options
  const { pid, sessionId, result } = client
  const snapshot = okSnapshot(result)
  const accountId = accountOf(result)?.AccountId
  if (!snapshot || !accountId || !isValidated(snapshot.state)) return
  const memory = routine.memoryOf(accountId)
  const { release } = memory
  if (!release || !isSameClient(release, { pid, sessionId })) return
  if (!(instantOf(snapshot.captured_utc) > release.after) || actions.isBusy(pid, accountId)) return
  memory.release = null
  try {
    actions.accounts.resume(accountId)
  } catch (error) {
    store.event(client, 'error', `Resume failed: ${messageOf(error)}`)
    return
  }
  if (actions.accounts.isEnabled(accountId)) actions.wake(accountId, pid)
}

/** The account's pause, as one of its clients sees it. */
export function pauseControl(routine: DailyRoutineCoordinator, identity: AccountIdentity): PauseControl {
  const { actions } = routine.options
  const { pid, accountId } = identity
  const pause = actions.accounts.mode(accountId)
  if (!pause) return { mode: 'active', since: null, waiting: false }
  const { release } = routine.memoryOf(accountId)
  const own = release && isSameClient(release, identity) ? release : null
  return {
    mode: pause.mode,
    since: pause.since,
    waiting: actions.isBusy(pid, accountId),
    ...(own?.isTimed && { pauseUntil: own.after }),
    ...(own && !own.isTimed && { resumePending: true }),
  }
}

function admit(routine: DailyRoutineCoordinator, request: unknown): AccountIdentity {
  return authorizeDailyPolicyRequest(request, { clients: routine.options.store.clients, now: routine.now() })
}

function isSameClient({ identity }: PauseRelease, { pid, sessionId }: Omit<AccountIdentity, 'accountId'>): boolean {
  return identity.pid === pid && identity.sessionId === sessionId
}
