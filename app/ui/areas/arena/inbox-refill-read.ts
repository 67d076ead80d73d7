import type { ArenaInbox, ArenaInboxItem } from '../../../shared/snapshot/snapshot.ts'
import { DAY_MS } from '../../../shared/time.ts'

/** What the game’s inbox holds for one arena */
export interface InboxRefillRead {
  /** Null when the inbox was not read. */
  items: ArenaInboxItem[] | null
  /** How many are lost within a day of the reading */
  expiring: number | null
  /** Why something is null */
  error: string
}

/** `token`: the resource that the arena is paid with */
export function readArenaInboxRefills(inbox: ArenaInbox | null | undefined, token: number): InboxRefillRead {
  const items = inbox?.Items?.filter(item => item.ResourceTypeId === token) ?? null
  const readAt = inbox?.AsOfUtc ? Date.parse(inbox.AsOfUtc) : null
  const isExpiring = (item: ArenaInboxItem) => Date.parse(item.ExpiresUtc) - (readAt ?? 0) <= DAY_MS
  return {
    items,
    expiring: items && readAt !== null ? items.filter(isExpiring).length : null,
    error: inbox?.Error ?? 'No inbox sample is available for this account.',
  }
}
