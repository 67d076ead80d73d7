/*
 * Shows what was read of an arena's inbox, as two summary tiles and as a list of the single
 * refills. Both take the same finished read, and both tell an inbox that was not read from one
 * that holds nothing.
 */
import './arena.css'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { EditorUnavailableNotice, Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { formatCount } from '../../words/figures.ts'
import type { InboxRefillRead } from './inbox-refill-read.ts'

/**
 * The two values can be null independently: a reading without a time has items but no expiring
 * count. Each tile then gives the error as its title.
 */
export function ArenaInboxRefillTiles({ read: { items, expiring, error } }: { read: InboxRefillRead }) {
  return (
    <>
      <AreaResourceItem
        label="Inbox refills"
        value={items?.length ?? null}
        title={items ? 'Matching token refill items in the inbox' : error}
      />
      <AreaResourceItem
        label="Expiring ≤24h"
        value={expiring}
        title={expiring === null ? error : 'Matching inbox refills expiring within 24 hours'}
      />
    </>
  )
}

interface ObservedInboxRefillsProps {
  read: InboxRefillRead
  emptyText?: string
}

/**
 * Fixed to UTC because the section's heading says so; the viewer's own zone would contradict it.
 */
const expiry = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short', timeZone: 'UTC' })

export function ObservedInboxRefills({
  read: { items, error },
  emptyText = 'No matching token refills in the inbox.',
}: ObservedInboxRefillsProps) {
  // The note on the time zone appears only with rows to explain: null and an empty list both leave
  // it out.
  return (
    <Section title="Observed inbox token refills" aside={items?.length ? <small>Expires (UTC)</small> : undefined}>
      {items === null ? (
        <EditorUnavailableNotice title="Inbox refills not read" detail={error} />
      ) : items.length === 0 ? (
        <Note>{emptyText}</Note>
      ) : (
        <ul className="lines">
          {items.map(({ ItemId, Tokens, ExpiresUtc }) => (
            <li key={ItemId}>
              <b>{formatCount(Tokens)} tokens</b>
              <time dateTime={ExpiresUtc}>{expiry.format(Date.parse(ExpiresUtc))}</time>
            </li>
          ))}
        </ul>
      )}
    </Section>
  )
}
