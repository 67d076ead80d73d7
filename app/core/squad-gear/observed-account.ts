import type { AccountIdentity } from '../../shared/observation.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import { isAccountId } from '../settings/account-files.ts'

/** Admits the client that shows the account; the window names only the account. */
export function squadGearAccount(accountId: unknown, bindings: ClientBindings): AccountIdentity {
  if (!isAccountId(accountId)) throw new Error('Invalid squad gear account ID.')
  const [client] = bindings.showing(accountId)
  if (!client) throw new Error('Squad gear settings require a fresh account read.')
  const { pid, sessionId } = client
  return bindings.admit({ pid, sessionId, accountId }).identity
}
