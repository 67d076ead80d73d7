import type { AccountIdentity } from '../../shared/observation.ts'
import { isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'
import { useKeyed } from './keyed.ts'
import type { Client } from './workspace-mirror.ts'

/** The name under which the window keeps what belongs to one account on one client. */
export function accountIdentityKey({ pid, sessionId, accountId }: AccountIdentity): string {
  return `${pid}:${sessionId}:${accountId}`
}

/** Whose settings an editor of the client’s account reads and saves, for `useAccountPolicy` and its kin. */
export function accountSource({ identity, pid, sessionId }: Client) {
  return { accountId: identity?.accountId, identity: `${pid}:${sessionId}`, open: true }
}

/**
 * Whose settings an editor reads where they are only kept for an account whose game was read whole. A read that fails
 * closes nothing.
 */
export function validatedSource(client: Client) {
  const state = okSnapshot(client.result)?.state
  const isKnown = state ? isValidated(state) : client.identity !== null
  return { ...accountSource(client), open: client.phase === 'attached' && isKnown }
}

/** The key of views about the chosen client: they start afresh with another client, session or account. */
export function selectedAccountKey(client: Client | null): string {
  if (!client) return 'none'
  return client.identity ? accountIdentityKey(client.identity) : `${client.pid}:${client.sessionId}:unknown`
}

/** The same object for as long as it names the same account, however often the caller makes a new one. */
export function useSameIdentity(identity: AccountIdentity | null): AccountIdentity | null {
  return useKeyed(identity ? accountIdentityKey(identity) : 'none', () => identity)
}
