import { RELIC_SLOTS } from '../../../shared/settings/forge.ts'
import type { SnapshotAccount } from '../../../shared/snapshot/snapshot.ts'
import { Icon } from '../../look/icon.tsx'
import { Actions, Button } from '../../pieces/button.tsx'
import { Select } from '../../pieces/select.tsx'
import { StateLabel } from '../../pieces/state.tsx'
import { formatCount } from '../../words/figures.ts'
import { resourceDisplayName } from '../../words/resource-display-name.ts'
import { RESOURCE_ICONS, RESOURCE_NAMES } from '../../words/resource-names.ts'

const MATERIALS = Object.entries(RESOURCE_NAMES)
  .filter(([, name]) => name.startsWith('RelicCraftMaterial_'))
  .map(([id, name]) => ({ id: Number(id), name: resourceDisplayName(name, Number(id)) }))

const EMPTY_MIX: readonly number[] = Array(RELIC_SLOTS).fill(0)

interface RelicMixProps {
  /** Nothing at all, or one material for each slot; 0 is still to be chosen. */
  slots: readonly number[]
  balances: SnapshotAccount['ResourceBalances']
  onChange: (slots: number[]) => void
}

/** Four parts of one relic. */
export function RelicMix({ slots, balances, onChange }: RelicMixProps) {
  const shown = slots.length === RELIC_SLOTS ? slots : EMPTY_MIX
  const isEmpty = shown.every(id => id === 0)
  const options = [
    { value: 0, label: 'Choose material' },
    ...MATERIALS.map(({ id, name }) => {
      const held = balances.find(({ ResourceTypeId }) => ResourceTypeId === id)?.Amount
      return { value: id, label: held == null ? name : `${name} (${formatCount(held)} held)` }
    }),
  ]

  function choose(slot: number, id: number) {
    const next = shown.with(slot, id)
    onChange(next.some(id => id !== 0) ? next : [])
  }

  return (
    <>
      <ol className="relic-mix">
        {shown.map((id, slot) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place
          <li key={slot}>
            {id === 0 ? (
              <span className="socket">
                <Icon name="plus" />
              </span>
            ) : (
              <img src={`./resources/${RESOURCE_ICONS[id]}`} alt="" />
            )}
            <span aria-hidden="true">Slot {slot + 1}</span>
            <Select
              className="tall"
              aria-label={`Slot ${slot + 1}`}
              value={id}
              options={options}
              onChange={id => choose(slot, id)}
            />
          </li>
        ))}
      </ol>
      <Actions>
        <Button disabled={isEmpty} onClick={() => onChange([])}>
          Clear mix
        </Button>
        <span role="status">
          {!isEmpty && shown.includes(0) && (
            <StateLabel state="missed">Choose all four materials or clear the mix to save.</StateLabel>
          )}
        </span>
      </Actions>
    </>
  )
}
