import './badge.css'
import type { ReactNode } from 'react'
import { formatCount } from '../words/figures.ts'

/** A plain word about a thing that never changes while one looks: a rarity, "Unchanged", "Not connected". */
export function Badge({ children }: { children: ReactNode }) {
  return <span className="badge">{children}</span>
}

/** Names that were chosen */
export function BadgeList({ label, names }: { label: string; names: string[] }) {
  return (
    <ul className="badge-list" aria-label={label}>
      {names.map(name => (
        <li key={name}>
          <Badge>{name}</Badge>
        </li>
      ))}
    </ul>
  )
}

/** How many there are, beside the name of what is counted. */
export function Count({ value }: { value: number }) {
  return <span className="count">{formatCount(value)}</span>
}
