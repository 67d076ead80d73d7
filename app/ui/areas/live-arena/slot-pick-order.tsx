import './slot-pick-order.css'
import { useState } from 'react'
import { ReorderableList } from '../../pieces/reorder/reorderable-list.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import type { Draft } from './champion-select.tsx'
import { DraftFace, SlotFlag } from './draft-face.tsx'
import { roleName } from './live-arena-words.ts'
import { setSlotRole } from './setup-changes.ts'

/** How the team stands on the arena’s floor: the first pick at the right of the front row. */
const FORMATION = [4, 2, 0, 3, 1]

export function SlotPickOrder({ draft }: { draft: Draft }) {
  return (
    <Section
      title="Slot Pick Order"
      label="Five-slot role pick order"
      aside={<small>Same order for 1st & 2nd pick</small>}
    >
      <ol className="formation" aria-label="Live Arena left-side pick formation">
        {FORMATION.map(slot => (
          <Place key={slot} slot={slot} draft={draft} />
        ))}
      </ol>
      <SlotRoles draft={draft} />
    </Section>
  )
}

function Place({ slot, draft: { policy, pool, nameOf, gradeOf } }: { slot: number; draft: Draft }) {
  const pick = pool.picks[slot] ?? null
  const hero = pick === null ? undefined : pool.heroes.get(pick)
  const name = pick === null ? 'No eligible champion' : nameOf(pick)
  return (
    <li>
      {hero ? (
        <>
          <SlotFlag slot={slot + 1} />
          <DraftFace hero={hero} name={name} grade={gradeOf(hero.Id)} plain />
        </>
      ) : (
        <span className="slot-empty" title={name}>
          {slot + 1}
        </span>
      )}
      <span className="spoken">{name}</span>
      <span className="cut">{roleName(policy, policy.slotRoles[slot] ?? '')}</span>
    </li>
  )
}

function SlotRoles({ draft: { policy, pool, change, nameOf } }: { draft: Draft }) {
  // A slot has no name of its own: each row keeps one, so that its select keeps the focus whatever is chosen.
  const [rows, setRows] = useState([0, 1, 2, 3, 4])
  const roleIn = (row: number) => policy.slotRoles[rows.indexOf(row)] ?? ''

  function reorder(order: number[]) {
    const slotRoles = order.map(roleIn)
    setRows(order)
    return change(() => ({ slotRoles }))
  }

  return (
    <ReorderableList
      className="slot-order"
      label="Slot pick order"
      order={rows}
      writable
      name={row => roleName(policy, roleIn(row))}
      onChange={reorder}
    >
      {(row, slot, moving) => {
        const pick = pool.picks[slot] ?? null
        return (
          <>
            <Select
              aria-label={`Slot ${slot + 1} role`}
              value={roleIn(row)}
              options={policy.roles.map(role => ({ value: role.id, label: role.name }))}
              disabled={moving}
              onChange={role => change(setSlotRole(slot, role))}
            />
            <span className="list-name cut">{pick === null ? '—' : nameOf(pick)}</span>
          </>
        )
      }}
    </ReorderableList>
  )
}
