import './champion-order.css'
import type { ReactNode } from 'react'
import { Icon } from '../look/icon.tsx'
import { RemoveButton } from './remove-button.tsx'
import { ReorderableList } from './reorder/reorderable-list.tsx'

interface ChampionOrderProps {
  label: string
  /** Their ids, highest priority first */
  order: number[]
  writable: boolean
  nameOf: (id: number) => string
  portraitOf: (id: number) => ReactNode
  /** Under the name. `off`: the champion has no part now. */
  noteOf?: (id: number) => { note: ReactNode; off?: boolean; current?: boolean }
  /** The accessible name of the control that takes a champion out */
  removeLabel: (name: string) => string
  onChange: (order: number[]) => void
}

/** Champions in the order in which they count. */
export function ChampionOrder(props: ChampionOrderProps) {
  const { label, order, writable, nameOf, portraitOf, noteOf, removeLabel, onChange } = props
  return (
    <ReorderableList
      className="champion-order"
      label={label}
      order={order}
      writable={writable}
      name={nameOf}
      onChange={order => onChange(order)}
    >
      {(id, _, moving) => {
        const name = nameOf(id)
        const { note, off, current } = noteOf?.(id) ?? {}
        return (
          <>
            {portraitOf(id)}
            <span className="stacked" data-off={off || undefined} aria-current={current || undefined}>
              <b className="list-name">{name}</b>
              {note && <span>{note}</span>}
            </span>
            <RemoveButton
              label={removeLabel(name)}
              disabled={!writable || moving}
              onRemove={() => onChange(order.filter(other => other !== id))}
            >
              <Icon name="close" />
            </RemoveButton>
          </>
        )
      }}
    </ReorderableList>
  )
}
