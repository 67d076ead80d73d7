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
  title?: string
}

/** A ledger line: a name, then its figures in the columns that all lines of a pane share. */
export function Entry({ icon, name, children, value, title }: EntryProps) {
  return (
    <li className="entry" title={title}>
      <EntryName icon={icon} name={name} />
      {children}
      {value === null ? <span className="unread">Not read</span> : <b>{value}</b>}
    </li>
  )
}

function EntryName({ icon, name }: Pick<EntryProps, 'icon' | 'name'>) {
  return (
    <span className="entry-name">
      {icon && <Icon name={icon} />}
      {name}
    </span>
  )
}

interface ReportProps extends Pick<EntryProps, 'icon' | 'name'> {
  children: ReactNode
  /** Lesser things, each on a line of its own */
  details?: string[]
}

/** A ledger line that tells in words how something stands. */
export function Report({ icon, name, children, details = [] }: ReportProps) {
  return (
    <li className="entry report">
      <EntryName icon={icon} name={name} />
      <span>
        {children}
        {details.map(detail => (
          <small key={detail}>{detail}</small>
        ))}
      </span>
    </li>
  )
}

interface LedgerTableProps {
  label: string
  /** What the names and each column of figures are */
  heads: string[]
  /** Null was not read. */
  rows: { icon?: IconName; name: string; figures: ReactNode[] }[]
}

/** Ledger lines that share the meaning of their columns. `LedgerHeads` shows the heads beside the section’s own. */
export function LedgerTable({ label, heads, rows }: LedgerTableProps) {
  return (
    <table className="ledger" aria-label={label}>
      <thead>
        <tr>
          {heads.map(head => (
            <th key={head} scope="col">
              <span className="spoken">{head}</span>
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ icon, name, figures }) => (
          <tr key={name}>
            <th scope="row">
              <EntryName icon={icon} name={name} />
            </th>
            {figures.map((figure, index) => (
              <td key={heads[index + 1]}>{figure === null ? <small>Not read</small> : figure}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

export function LedgerHeads({ heads }: { heads: string[] }) {
  return (
    <small className="ledger-heads" aria-hidden="true">
      {heads.slice(1).map(head => (
        <span key={head}>{head}</span>
      ))}
    </small>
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
