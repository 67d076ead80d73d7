import type { AccountIdentity } from '../../shared/observation.ts'

/** The name under which the window keeps what belongs to one account on one client. */
export function accountIdentityKey({ pid, sessionId, accountId }: AccountIdentity): string {
  return `${pid}:${sessionId}:${accountId}`
}
