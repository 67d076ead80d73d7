import './pick-list.css'
import { type ReactNode, useDeferredValue, useMemo, useState } from 'react'
import { useGrowing } from './growing.ts'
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
  /** `lit` shows a text with the letters that are searched for. */
  children: (item: Item, lit: (text: string) => ReactNode) => ReactNode
}

/** A long list with a filter by name. Its rows are `PickRow`s, or whatever else stands in a line. */
export function PickList<Item>(props: PickListProps<Item>) {
  const { label, filterLabel, items, textOf, keyOf, empty, noMatch, children } = props
  const [filter, setFilter] = useState('')
  // Typing does not wait for thousands of rows.
  const wanted = searched(useDeferredValue(filter))
  const found = useMemo(() => items.filter(item => searched(textOf(item)).includes(wanted)), [items, textOf, wanted])
  const { drawn, onScroll } = useGrowing(found)
  const rows = useMemo(
    () => drawn.map(item => <li key={keyOf(item)}>{children(item, text => litLetters(text, wanted))}</li>),
    [drawn, keyOf, children, wanted],
  )
  return (
    <div className="pick-list">
      <TextField
        type="search"
        aria-label={filterLabel}
        placeholder="Filter by name…"
        value={filter}
        onChange={setFilter}
      />
      {rows.length === 0 ? (
        <p className="note">{items.length === 0 ? empty : noMatch}</p>
      ) : (
        <ul className="scrolls" aria-label={label} onScroll={onScroll}>
          {rows}
        </ul>
      )}
    </div>
  )
}

/** A text as it is searched, and searched for */
export function searched(text: string): string {
  return text.trim().toLowerCase()
}

/** The text with the letters that are searched for in the light */
export function litLetters(text: string, wanted: string): ReactNode {
  const start = wanted ? text.toLowerCase().indexOf(wanted) : -1
  if (start < 0) return text
  const end = start + wanted.length
  return (
    <>
      {text.slice(0, start)}
      <mark>{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  )
}

interface PickRowProps {
  picked: boolean
  onPick: () => void
  disabled?: boolean
  title?: string
  picture?: ReactNode
  /** Stands at the right end. */
  aside?: ReactNode
  children: ReactNode
}

/** A row that is in or out. */
export function PickRow({ picked, onPick, disabled, title, picture, aside, children }: PickRowProps) {
  return (
    <button type="button" className="pick-row" aria-pressed={picked} disabled={disabled} title={title} onClick={onPick}>
      {picture}
      <span className="cut">{children}</span>
      {aside}
    </button>
  )
}
