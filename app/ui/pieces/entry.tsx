import './entry.css'
import type { ReactNode } from 'react'
import { Icon } from '../look/icon.tsx'
import type { IconName } from '../look/icons.ts'

interface EntryProps {
  icon?: IconName
  name: ReactNode
  /** Up to two lesser figures or a measure, each under the one above. */
  children?: ReactNode
  /** The figure that counts. Null was not read, which is never shown as a zero. */
  value: ReactNode
}

/** A ledger line: a name, then its figures in the columns that all lines of a pane share. */
export function Entry({ icon, name, children, value }: EntryProps) {
  return (
    <li className="entry">
      <span className="entry-name">
        {icon && <Icon name={icon} />}
        {name}
      </span>
      {children}
      {value === null ? <span className="unread">Not read</span> : <b>{value}</b>}
    </li>
  )
}

export interface Fact {
  label: string
  value: ReactNode
  mono?: boolean
}

export function FactList({ items }: { items: Fact[] }) {
  return (
    <dl className="facts">
      {items.map(({ label, value, mono }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd className={mono ? 'mono' : undefined}>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
