import { type DungeonReplayPolicy, dungeonReplayPolicy, HARD, NORMAL } from '../../../shared/settings/dungeon-replay.ts'
import { integer, list, nullable, oneOf, record } from '../../../shared/shape.ts'
import { useDungeonReplayPolicy } from '../../feeds/area-policies.ts'
import { typedNumber } from '../../feeds/unsaved.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Field } from '../../pieces/field.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Columns, Section } from '../../pieces/section.tsx'
import { type FormProps, formDrafts, SavedForm } from '../saved-form.tsx'
import { EnergyBar } from './energy-bar.tsx'
import { PotionMixing } from './potion-mixing.tsx'
import { ReplayStages } from './replay-stages.tsx'

export type DungeonFormProps = FormProps<DungeonReplayPolicy>

const drafts = formDrafts<DungeonReplayPolicy>(
  'dungeon-replay',
  record({
    ...dungeonReplayPolicy.members,
    energyReserve: typedNumber,
    dailyEnergyLimit: typedNumber,
    stages: list(record({ regionId: integer, difficultyId: oneOf(NORMAL, HARD), stageNumber: typedNumber })),
    potionMix: nullable(record({ outputId: integer, ingredientReserve: typedNumber, silverReserve: typedNumber })),
  }),
)
const ENERGY = { min: 0, max: 100_000 }

/** How much energy replays may take, and which stages they repeat. */
export function DungeonReplays({ client, energy }: { client: Client; energy: number | null }) {
  return (
    <SavedForm
      client={client}
      policy={useDungeonReplayPolicy(client)}
      shape={dungeonReplayPolicy}
      drafts={drafts}
      select="Select a validated account to configure dungeon replay."
      loading="Loading dungeon settings…"
      firstStep={{
        isDone: ({ stages, dailyEnergyLimit, potionMix }) =>
          (stages.length > 0 && dailyEnergyLimit > 0) || potionMix !== null,
        text: 'Dungeons & keeps plays once a stage and a daily energy limit are saved, or a potion to make.',
      }}
      saveLabel="Save dungeon settings"
    >
      {({ form, edit }) => (
        <>
          <Section title="Energy limits">
            {energy !== null && (
              <EnergyBar energy={energy} limit={form.dailyEnergyLimit} reserve={form.energyReserve} />
            )}
            <Columns>
              <Field label="Daily limit">
                <NumberField
                  {...ENERGY}
                  required
                  value={form.dailyEnergyLimit}
                  onChange={dailyEnergyLimit => edit({ dailyEnergyLimit })}
                />
              </Field>
              <Field label="Energy reserve">
                <NumberField
                  {...ENERGY}
                  required
                  value={form.energyReserve}
                  onChange={energyReserve => edit({ energyReserve })}
                />
              </Field>
            </Columns>
          </Section>
          <ReplayStages form={form} edit={edit} />
          <PotionMixing form={form} edit={edit} />
        </>
      )}
    </SavedForm>
  )
}
