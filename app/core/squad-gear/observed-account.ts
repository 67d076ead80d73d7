import type { AccountIdentity } from '../../shared/observation.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { isAccountId } from '../settings/account-files.ts'

/** Admits the client that shows the account; the window names only the account. */
export function squadGearAccount(
  accountId: unknown,
  clients: ReadonlyMap<number, ObservedClient>,
  bindings: ClientBindings,
): AccountIdentity {
  if (!isAccountId(accountId)) throw new Error('Invalid squad gear account ID.')
  for (const { pid, sessionId, result } of clients.values())
    if (accountOf(result)?.AccountId === accountId) return bindings.admit({ pid, sessionId, accountId }).identity
  throw new Error('Squad gear settings require a fresh account read.')
}
