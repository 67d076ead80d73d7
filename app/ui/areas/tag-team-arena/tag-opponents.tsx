import { Field } from '../../pieces/field.tsx'
import { Section } from '../../pieces/section.tsx'
import { Switch } from '../../pieces/switch.tsx'
import { AvoidChampions, OpponentPower } from '../arena/opponent-fields.tsx'
import type { TagArenaPolicyEdits } from './tag-arena-policy.ts'

export function TagOpponents({ policy }: { policy: TagArenaPolicyEdits }) {
  const { rules, edit, isReady } = policy
  return (
    <>
      <Section title="Opponent policy" label="Tag Team Arena settings summary">
        <OpponentPower
          policy={policy}
          label="Maximum combined opponent team power"
          note="Quick Battle spends one Tag token per series against an opponent at or under the power limit."
        />
      </Section>
      <AvoidChampions
        policy={policy}
        note="Skip opponents with these champions or their variants in any of the three squads."
      />
      <Section title="Stop conditions">
        <Field
          label="Stop after a confirmed series loss"
          note="When on, a confirmed loss ends Tag for the current Start session; the next Start tries again. An unknown outcome never counts as a loss."
        >
          <Switch
            checked={rules.stopAfterLoss}
            disabled={!isReady}
            onChange={stopAfterLoss => edit({ stopAfterLoss })}
          />
        </Field>
      </Section>
    </>
  )
}
