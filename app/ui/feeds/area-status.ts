import { useEffect, useRef } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { CursedCityStatus } from '../../shared/cursed-city-status.ts'
import type { GrimForestStatus } from '../../shared/grim-forest-status.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { accountIdentityKey, useSameIdentity } from './account-identity.ts'
import { AccountPolls, type Reading, useAccountPoll } from './account-polls.ts'

const AREA_STATUS_POLL_MS = 60_000
const CITY_STATUS_POLL_MS = 15_000

/** Something about accounts that their runs change */
export interface AreaStatus<Status> {
  polls: AccountPolls<Status>
  /** The actions of these runs */
  actions: ActionName[]
}

export const grimForest: AreaStatus<GrimForestStatus> = {
  polls: new AccountPolls(({ accountId }) => window.api.getGrimForestStatus(accountId), AREA_STATUS_POLL_MS),
  actions: ['grim-forest-daily'],
}

export const cursedCity: AreaStatus<CursedCityStatus | null> = {
  polls: new AccountPolls(({ accountId }) => window.api.getCursedCityStatus(accountId), CITY_STATUS_POLL_MS),
  actions: ['cursed-city-daily'],
}

/** How an account stands in an area. Read regularly, and at once when one of the account’s runs there has ended. */
export function useAreaStatus<Status>(
  { polls, actions }: AreaStatus<Status>,
  identity: AccountIdentity | null,
  runs: ActionRun[],
): Reading<Status> {
  const account = useSameIdentity(identity)
  useRefreshAfter(polls, account, account ? lastSettlement(runs, actions, account) : undefined)
  const { status, error } = useAccountPoll(polls, account)
  // What was read before a failure may have changed since.
  return { status: error === null ? status : null, error }
}

function useRefreshAfter(
  polls: Pick<AccountPolls<unknown>, 'refresh'>,
  identity: AccountIdentity | null,
  settlement: string | undefined,
): void {
  const known = useRef({ identity, settlement })
  useEffect(() => {
    const before = known.current
    known.current = { identity, settlement }
    // Another account has its own poll, which has just begun.
    if (identity && before.identity === identity && before.settlement !== settlement) polls.refresh(identity)
  }, [polls, identity, settlement])
}

/** The newest finished run of the actions for this account; of two that finished together, the later one listed. */
export function lastSettlement(
  runs: ActionRun[],
  actions: ActionName[],
  identity: AccountIdentity,
): string | undefined {
  let last: ActionRun | undefined
  for (const run of runs) {
    if (!actions.includes(run.action) || run.finishedAt === null) continue
    if (accountIdentityKey(run) !== accountIdentityKey(identity)) continue
    if (!last || run.finishedAt >= (last.finishedAt ?? '')) last = run
  }
  return last?.id
}
