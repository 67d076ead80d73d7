import { gemRefillsPerReset, inboxRefillsPerDay } from '../../../shared/settings/arena.ts'
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { AccountPolicyState } from '../../feeds/account-policy.ts'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Section } from '../../pieces/section.tsx'
import { Switch } from '../../pieces/switch.tsx'
import type { InboxRefillRead } from '../arena/inbox-refill-read.ts'
import { ObservedInboxRefills } from '../arena/inbox-refills.tsx'

interface LiveRefillsProps {
  policy: AccountPolicyState<LiveArenaPolicy>
  inbox: InboxRefillRead
}

export function LiveRefills({ policy: { value, busy, change }, inbox }: LiveRefillsProps) {
  return (
    <>
      <Section title="Ranked tokens">
        <p>
          Use all available tokens while ranked matches are open. After five ranked starts, collect the earned
          five-token refill when the game shows it is claimable.
        </p>
      </Section>
      <ObservedInboxRefills
        read={inbox}
        emptyText="No supported Live Arena token refills observed in this inbox sample."
      />
      {value && (
        <>
          <Section title="Inbox token refills">
            <Field label="Use refills expiring within 24 hours">
              <Switch
                checked={value.useExpiringInboxRefills}
                aria-busy={busy}
                onChange={useExpiringInboxRefills => change(() => ({ useExpiringInboxRefills }))}
              />
            </Field>
            <Field label="Additional inbox refills per UTC day">
              <NumberField
                min={inboxRefillsPerDay.min}
                max={inboxRefillsPerDay.max}
                value={value.additionalInboxRefillsPerDay}
                aria-busy={busy}
                onCommit={additionalInboxRefillsPerDay => change(() => ({ additionalInboxRefillsPerDay }))}
              />
            </Field>
            <Note>When enabled, expiring refills are claimed first and use none of the additional allowance.</Note>
          </Section>
          <Section title="Shop token refills">
            <Field label="Maximum gem refills per shop reset">
              <NumberField
                min={gemRefillsPerReset.min}
                max={gemRefillsPerReset.max}
                value={value.maxGemRefillsPerReset}
                aria-busy={busy}
                onCommit={maxGemRefillsPerReset => change(() => ({ maxGemRefillsPerReset }))}
              />
            </Field>
            <Note>
              Gem refills default to zero. Prices rise with each purchase. Use the shop’s current quote for the next
              refill and check the gem balance before buying.
            </Note>
          </Section>
        </>
      )}
    </>
  )
}
