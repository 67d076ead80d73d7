import { useCallback, useEffect, useRef, useSyncExternalStore } from 'react'
import type { ActionName, ActionRun } from '../../shared/actions.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { ResultOf } from '../../shared/requests.ts'
import { accountIdentityKey } from './account-identity.ts'
import { type Reading, SharedPolls } from './shared-polls.ts'

export const AREA_STATUS_POLL_MS = 60_000

/** The areas whose standing is read from the game on request, and the runs that change it */
const AREA_RUNS = {
  getGrimForestStatus: 'grim-forest-daily',
  getCursedCityStatus: 'cursed-city-daily',
} satisfies Record<string, ActionName>

type AreaStatusMethod = keyof typeof AREA_RUNS

const areaStatuses = new SharedPolls<unknown>(AREA_STATUS_POLL_MS)

/**
 * How an account stands in an area. Read every minute, and at once when one of the account’s runs there has ended.
 * All views share one poll.
 */
export function useAreaStatus<M extends AreaStatusMethod>(
  method: M,
  identity: AccountIdentity | null,
  runs: ActionRun[],
  enabled = true,
): Reading<ResultOf<M>> {
  const watched = enabled ? identity : null
  const key = watched ? `${method}:${accountIdentityKey(watched)}` : ''
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!watched) return () => {}
      return areaStatuses.follow(key, () => window.api[method](watched.accountId), listener)
    },
    [watched, key, method],
  )
  useRefreshAfter(key, watched ? lastSettlement(runs, AREA_RUNS[method], watched) : undefined)

  const { status, error } = useSyncExternalStore(subscribe, () => areaStatuses.readingOf(key))
  // What was read before a failure may have changed since.
  return { status: error === null ? (status as ResultOf<M> | null) : null, error }
}

function useRefreshAfter(key: string, settlement: string | undefined): void {
  const known = useRef({ key, settlement })
  useEffect(() => {
    const before = known.current
    known.current = { key, settlement }
    // Another account has its own poll, which has just begun.
    if (before.key === key && before.settlement !== settlement) areaStatuses.refresh(key)
  }, [key, settlement])
}

/** The newest finished run of the action for this account; of two that finished together, the later one listed. */
export function lastSettlement(runs: ActionRun[], action: ActionName, identity: AccountIdentity): string | undefined {
  let last: ActionRun | undefined
  for (const run of runs) {
    if (run.action !== action || run.finishedAt === null) continue
    if (accountIdentityKey(run) !== accountIdentityKey(identity)) continue
    if (!last || run.finishedAt >= (last.finishedAt ?? '')) last = run
  }
  return last?.id
}
