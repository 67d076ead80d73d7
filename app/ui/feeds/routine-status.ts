import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import { AccountPolls, type Reading, useAccountPoll } from './account-polls.ts'
import { currentUiPreferences } from './preferences.ts'

const routineStatuses = new AccountPolls(identity => window.api.getDailyRoutine(identity))

/** What the daily routine intends for an account. */
export function useRoutineStatus(identity: AccountIdentity | null): Reading<RoutineStatus> {
  return useAccountPoll(routineStatuses, identity)
}

/** For the statuses that Pause and Resume answer with. */
export function pushRoutineStatus(identity: AccountIdentity, status: RoutineStatus): void {
  routineStatuses.push(identity, status)
}

/** Reads at once, for after a Start or a Stop. */
export function refreshRoutineStatus(identity: AccountIdentity): void {
  routineStatuses.refresh(identity, { afresh: true })
}

/** Pauses for as long as the operator prefers. */
export function pauseAccountRoutine(identity: AccountIdentity): Promise<RoutineStatus> {
  return window.api.pauseDailyRoutine(identity, currentUiPreferences().pausePreset)
}
