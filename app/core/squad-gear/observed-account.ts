import type { AccountIdentity } from '../../shared/observation.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { isAccountId } from '../settings/account-files.ts'

type Clients = ReadonlyMap<number, ObservedClient>

/** Admits the client that shows the account; the window names only the account. */
export function squadGearAccount(accountId: unknown, clients: Clients, bindings: ClientBindings): AccountIdentity {
  if (!isAccountId(accountId)) throw new Error('Invalid squad gear account ID.')
  for (const { pid, sessionId } of clients.values())
    if (observedAccount(clients, pid)?.AccountId === accountId)
      return bindings.admit({ pid, sessionId, accountId }).identity
  throw new Error('Squad gear settings require a fresh account read.')
}

/** The account as the client showed it last. */
export function observedAccount(clients: Clients, pid: number): SnapshotAccount | null {
  const result = clients.get(pid)?.result
  return result?.ok ? result.snapshot.state.Account : null
}
