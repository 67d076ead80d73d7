import type { PlainHandlers } from '../../shared/requests.ts'
import type { DailyRoutineCoordinator } from './daily-routine.ts'

/** The window's requests about the routine of one account. Each answers with how it stands then. */
export function routineRequests(routine: DailyRoutineCoordinator) {
  return {
    getDailyRoutine: identity => routine.status(identity),
    startDailyRoutine: identity => routine.start(identity),
    pauseDailyRoutine: (identity, preset) => routine.pause(identity, preset),
    resumeDailyRoutine: identity => routine.resume(identity),
  } satisfies PlainHandlers
}
