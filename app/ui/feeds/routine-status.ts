import { useCallback, useSyncExternalStore } from 'react'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineSelection, RoutineStatus, RoutineTaskRow } from '../../shared/routine.ts'
import { accountIdentityKey } from './account-identity.ts'
import { type Reading, SharedPolls } from './shared-polls.ts'

export type RoutineStatusState = Reading<RoutineStatus>

const routineStatuses = new SharedPolls<RoutineStatus>()

/** What the daily routine intends for an account. All views of an account share one poll. */
export function useRoutineStatus(identity: AccountIdentity | null, enabled = true): RoutineStatusState {
  const watched = enabled ? identity : null
  const subscribe = useCallback((listener: () => void) => (watched ? follow(watched, listener) : () => {}), [watched])
  return useSyncExternalStore(subscribe, () => routineStatuses.readingOf(watched ? accountIdentityKey(watched) : ''))
}

/** Tells the listener what is known by now, if anything is, and then every change. */
export function watchAccountRoutine(
  identity: AccountIdentity,
  listener: (state: RoutineStatusState) => void,
): () => void {
  const tell = () => listener(routineStatuses.readingOf(accountIdentityKey(identity)))
  const unfollow = follow(identity, tell)
  const { status, error } = routineStatuses.readingOf(accountIdentityKey(identity))
  if (status || error) tell()
  return unfollow
}

/** For the statuses that Pause and Resume answer with. */
export function pushRoutineStatus(identity: AccountIdentity, status: RoutineStatus): void {
  routineStatuses.push(accountIdentityKey(identity), status)
}

/** Reads at once, for after a Start or a Stop. */
export function refreshRoutineStatus(identity: AccountIdentity): void {
  routineStatuses.refresh(accountIdentityKey(identity), { afresh: true })
}

/** The part of the selection that concerns some of the actions. */
export function selectionForActions(status: RoutineStatus | null, actions: string[]): RoutineTaskRow | null {
  const selection = status?.selection
  if (!selection) return null
  return [selection, ...selection.skipped].find(({ action }) => actions.includes(action)) ?? null
}

export function routineSelectionText(row: RoutineTaskRow & Pick<RoutineSelection, 'progress'>): string {
  if (row.state === 'ready') return `Routine: ready — ${row.progress ?? 'progress unread'}`
  const word = row.state === 'complete' ? 'complete (no-op)' : 'refused'
  return `Routine: ${word} — ${row.cause ?? 'no cause reported'}`
}

function follow(identity: AccountIdentity, listener: () => void): () => void {
  return routineStatuses.follow(accountIdentityKey(identity), () => window.api.getDailyRoutine(identity), listener)
}
