import { INT32_MAX } from '../../../shared/shape.ts'
import { Field } from '../../pieces/field.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Columns, Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { RESOURCE_ICONS } from '../../words/resource-names.ts'
import type { DungeonFormProps } from './dungeon-replays.tsx'

const POTIONS = ['Magic', 'Force', 'Spirit', 'Void', 'Arcane'].flatMap((affinity, place) => [
  { value: 102 + 10 * place, label: `Greater ${affinity}` },
  { value: 103 + 10 * place, label: `Superior ${affinity}` },
])
const OPTIONS = [{ value: 0, label: 'Off' }, ...POTIONS]

/** The potion for the Advanced quest, and what mixing it must leave. */
export function PotionMixing({ form: { potionMix }, edit }: DungeonFormProps) {
  const { outputId = 0, ingredientReserve = 0, silverReserve = 0 } = potionMix ?? {}
  const mix = { outputId, ingredientReserve, silverReserve }
  const costs = outputId % 10 === 2 ? '10 Lesser potions and 20,000 silver' : '10 Greater potions and 100,000 silver'
  return (
    <Section title="Affinity potion mixing">
      <div className="potion">
        {potionMix && <img src={`./resources/${RESOURCE_ICONS[outputId]}`} alt="" />}
        <Field
          label="Potion to make"
          note={potionMix && `Mix once when the Advanced potion quest is open. One mix uses ${costs}.`}
        >
          <Select
            value={outputId}
            options={OPTIONS}
            onChange={outputId => edit({ potionMix: outputId === 0 ? null : { ...mix, outputId } })}
          />
        </Field>
      </div>
      {potionMix && (
        <Columns>
          <Field label="Ingredient reserve">
            <NumberField
              required
              min={0}
              max={INT32_MAX}
              value={ingredientReserve}
              onChange={ingredientReserve => edit({ potionMix: { ...mix, ingredientReserve } })}
            />
          </Field>
          <Field label="Silver reserve">
            <NumberField
              required
              min={0}
              max={Number.MAX_SAFE_INTEGER}
              step={1000}
              value={silverReserve}
              onChange={silverReserve => edit({ potionMix: { ...mix, silverReserve } })}
            />
          </Field>
        </Columns>
      )}
    </Section>
  )
}
