import { opponentPower } from '../../../shared/settings/arena.ts'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Section } from '../../pieces/section.tsx'
import { Switch } from '../../pieces/switch.tsx'
import { EditAvoidList } from '../arena/avoid-champions.tsx'
import type { TagArenaPolicyEdits } from './tag-arena-policy.ts'

export function TagOpponents({ policy: { rules, edit, isReady } }: { policy: TagArenaPolicyEdits }) {
  return (
    <>
      <Section title="Opponent policy" label="Tag Team Arena settings summary">
        <Field
          label="Maximum combined opponent team power"
          note="Quick Battle spends one Tag token per series against an opponent at or under the power limit."
        >
          <NumberField
            min={opponentPower.min}
            max={opponentPower.max}
            step={1000}
            value={rules.maxOpponentTeamPower}
            disabled={!isReady}
            onChange={maxOpponentTeamPower => edit({ maxOpponentTeamPower })}
          />
        </Field>
      </Section>
      <Section title="Avoid champions">
        <EditAvoidList
          avoided={rules.avoidChampionIds ?? []}
          disabled={!isReady}
          onChange={avoidChampionIds => edit({ avoidChampionIds })}
        />
        <Note>Skip opponents with these champions or their variants in any of the three squads.</Note>
      </Section>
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
