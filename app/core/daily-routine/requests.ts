import type { PlainHandlers } from '../../shared/requests.ts'
import type { DailyRoutineCoordinator } from './daily-routine.ts'

/** The window's requests about the routine of one account. Each answers with how it stands then. */
export function routineRequests(routine: DailyRoutineCoordinator) {
  return {
    getDailyRoutine: identity => routine.status(identity),
  } satisfies PlainHandlers
}
