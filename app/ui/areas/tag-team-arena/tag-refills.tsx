import { gemRefillsPerReset } from '../../../shared/settings/arena.ts'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Section } from '../../pieces/section.tsx'
import { InboxRefillFields } from '../arena/inbox-refill-fields.tsx'
import type { InboxRefillRead } from '../arena/inbox-refill-read.ts'
import { ObservedInboxRefills } from '../arena/inbox-refills.tsx'
import type { TagArenaPolicyEdits } from './tag-arena-policy.ts'

interface TagRefillsProps {
  policy: TagArenaPolicyEdits
  inbox: InboxRefillRead
}

export function TagRefills({ policy: { rules, edit, isReady }, inbox }: TagRefillsProps) {
  return (
    <>
      <ObservedInboxRefills read={inbox} />
      <Section title="Inbox token refills">
        <InboxRefillFields rules={rules} disabled={!isReady} edit={edit} />
        <Note>Eligible expiring items are used first and are exempt from the additional limit.</Note>
      </Section>
      <Section title="Shop token refills">
        <Field
          label="Maximum gem refills per shop reset"
          note="Default 0. Recommended 1 for the 15-gem refill. Later refills cost 40, 50, 60, 70, 80, 90 and 100 gems."
        >
          <NumberField
            min={gemRefillsPerReset.min}
            max={gemRefillsPerReset.max}
            value={rules.maxGemRefillsPerReset ?? 0}
            disabled={!isReady}
            onChange={maxGemRefillsPerReset => edit({ maxGemRefillsPerReset })}
          />
        </Field>
      </Section>
    </>
  )
}
