import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import type { InboxRefillRead } from '../arena/inbox-refill-read.ts'
import { ObservedInboxRefills } from '../arena/inbox-refills.tsx'
import { InboxRefillFields } from '../arena/refill-fields.tsx'
import type { ClassicArenaPolicyEdits } from './classic-arena-policy.ts'

interface ClassicRefillsProps {
  policy: ClassicArenaPolicyEdits
  inbox: InboxRefillRead
}

export function ClassicRefills({ policy, inbox }: ClassicRefillsProps) {
  return (
    <>
      <ObservedInboxRefills read={inbox} />
      <Section
        title="Allowed refill budget"
        label="Allowed refill budget policy"
        aside={<small>Saved per account</small>}
      >
        <InboxRefillFields policy={policy} perDay="Additional refills per game day" />
        <Note>
          Expiring refills are used first and never count against the additional limit. Free page refresh runs when no
          eligible opponent remains. No gem purchases.
        </Note>
      </Section>
    </>
  )
}
