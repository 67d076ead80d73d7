import './pick-list.css'
import { type ReactNode, useState } from 'react'
import { TextField } from './text-field.tsx'

interface PickListProps<Item> {
  /** The accessible name of the list */
  label: string
  /** The accessible name of the filter */
  filterLabel: string
  items: Item[]
  textOf: (item: Item) => string
  keyOf: (item: Item) => string | number
  /** Without any items */
  empty: string
  /** When the filter leaves none */
  noMatch: string
  children: (item: Item) => ReactNode
}

/** A long list with a filter by name. Its rows are `PickRow`s, or whatever else stands in a line. */
export function PickList<Item>(props: PickListProps<Item>) {
  const { label, filterLabel, items, textOf, keyOf, empty, noMatch, children } = props
  const [filter, setFilter] = useState('')
  const wanted = filter.trim().toLowerCase()
  const shown = items.filter(item => textOf(item).toLowerCase().includes(wanted))
  return (
    <div className="pick-list">
      <TextField
        type="search"
        aria-label={filterLabel}
        placeholder="Filter by name…"
        value={filter}
        onChange={setFilter}
      />
      {shown.length === 0 ? (
        <p className="note">{items.length === 0 ? empty : noMatch}</p>
      ) : (
        <ul className="scrolls" aria-label={label}>
          {shown.map(item => (
            <li key={keyOf(item)}>{children(item)}</li>
          ))}
        </ul>
      )}
    </div>
  )
}

interface PickRowProps {
  picked: boolean
  onPick: () => void
  disabled?: boolean
  title?: string
  /** Stands at the right end. */
  aside?: ReactNode
  children: ReactNode
}

/** A row that is in or out. */
export function PickRow({ picked, onPick, disabled, title, aside, children }: PickRowProps) {
  return (
    <button type="button" className="pick-row" aria-pressed={picked} disabled={disabled} title={title} onClick={onPick}>
      <span className="cut">{children}</span>
      {aside}
    </button>
  )
}
