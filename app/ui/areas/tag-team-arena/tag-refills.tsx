import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import type { InboxRefillRead } from '../arena/inbox-refill-read.ts'
import { ObservedInboxRefills } from '../arena/inbox-refills.tsx'
import { GemRefillField, InboxRefillFields } from '../arena/refill-fields.tsx'
import type { TagArenaPolicyEdits } from './tag-arena-policy.ts'

interface TagRefillsProps {
  policy: TagArenaPolicyEdits
  inbox: InboxRefillRead
}

export function TagRefills({ policy, inbox }: TagRefillsProps) {
  return (
    <>
      <ObservedInboxRefills read={inbox} />
      <Section title="Inbox token refills">
        <InboxRefillFields policy={policy} perDay="Additional refills per game day" />
        <Note>Eligible expiring items are used first and are exempt from the additional limit.</Note>
      </Section>
      <Section title="Shop token refills">
        <GemRefillField
          policy={policy}
          note="Default 0. Recommended 1 for the 15-gem refill. Later refills cost 40, 50, 60, 70, 80, 90 and 100 gems."
        />
      </Section>
    </>
  )
}
