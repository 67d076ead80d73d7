import './champion-order.css'
import type { ReactNode } from 'react'
import { Icon } from '../look/icon.tsx'
import { Portrait } from './portrait.tsx'
import { RemoveButton } from './remove-button.tsx'
import { ReorderableList } from './reorder/reorderable-list.tsx'

interface ChampionOrderProps {
  label: string
  /** Type ids, highest priority first */
  order: number[]
  writable: boolean
  nameOf: (typeId: number) => string
  gradeOf: (typeId: number) => number | null
  /** Under the name. `off`: the champion has no part now. */
  noteOf: (typeId: number) => { note: ReactNode; off?: boolean; current?: boolean }
  /** The accessible name of the control that takes a champion out */
  removeLabel: (name: string) => string
  onChange: (order: number[]) => void
}

/** Champions in the order in which they count. */
export function ChampionOrder(props: ChampionOrderProps) {
  const { label, order, writable, nameOf, gradeOf, noteOf, removeLabel, onChange } = props
  return (
    <ReorderableList
      className="champion-order"
      label={label}
      order={order}
      writable={writable}
      name={nameOf}
      onChange={order => onChange(order)}
    >
      {(typeId, _, moving) => {
        const name = nameOf(typeId)
        const { note, off, current } = noteOf(typeId)
        return (
          <>
            <Portrait typeId={typeId} grade={gradeOf(typeId)} />
            <span className="stacked" data-off={off || undefined} aria-current={current || undefined}>
              <b className="list-name">{name}</b>
              <span>{note}</span>
            </span>
            <RemoveButton
              label={removeLabel(name)}
              disabled={!writable || moving}
              onRemove={() => onChange(order.filter(other => other !== typeId))}
            >
              <Icon name="close" />
            </RemoveButton>
          </>
        )
      }}
    </ReorderableList>
  )
}
