import type { PlainHandlers } from '../../shared/requests.ts'
import type { RoutineStatus } from '../../shared/routine.ts'

/** What the window can ask of the routine of one account. */
interface RoutineService {
  status(request: unknown): RoutineStatus
  start(request: unknown): RoutineStatus
  pause(request: unknown, preset?: unknown): RoutineStatus
  resume(request: unknown): RoutineStatus
}

/** Each answers with how the account stands then. */
export function routineRequests(routine: RoutineService) {
  return {
    getDailyRoutine: identity => routine.status(identity),
    startDailyRoutine: identity => routine.start(identity),
    pauseDailyRoutine: (identity, preset) => routine.pause(identity, preset),
    resumeDailyRoutine: identity => routine.resume(identity),
  } satisfies PlainHandlers
}
