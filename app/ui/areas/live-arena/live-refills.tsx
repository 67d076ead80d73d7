/*
 * Shows the token refills seen in the inbox and the settings for claiming or buying more. The
 * observed refills come from the inbox reading and are drawn even without a policy; the two groups
 * of fields appear once the policy has loaded. Both groups share one small object with the rules,
 * the busy flag and a save function.
 */
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { AccountPolicyState } from '../../feeds/account-policy.ts'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import type { InboxRefillRead } from '../arena/inbox-refill-read.ts'
import { ObservedInboxRefills } from '../arena/inbox-refills.tsx'
import { GemRefillField, InboxRefillFields } from '../arena/refill-fields.tsx'

interface LiveRefillsProps {
  policy: AccountPolicyState<LiveArenaPolicy>
  inbox: InboxRefillRead
}

export function LiveRefills({ policy: { value, busy, change }, inbox }: LiveRefillsProps) {
  // The shared refill fields save a plain patch, while change expects a function, so save wraps
  // the one in the other. While value is null, refills is null too, and no field can save over a
  // policy that hasn't been read.
  const refills = value && { rules: value, busy, save: (patch: Partial<LiveArenaPolicy>) => change(() => patch) }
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
      {refills && (
        <>
          <Section title="Inbox token refills">
            <InboxRefillFields policy={refills} perDay="Additional inbox refills per UTC day" />
            <Note>When enabled, expiring refills are claimed first and use none of the additional allowance.</Note>
          </Section>
          <Section title="Shop token refills">
            <GemRefillField
              policy={refills}
              note="Gem refills default to zero. Prices rise with each purchase. Use the shop’s current quote for the next refill and check the gem balance before buying."
            />
          </Section>
        </>
      )}
    </>
  )
}
