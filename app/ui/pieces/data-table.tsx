import './data-table.css'
import type { ReactNode } from 'react'

export interface Column<Row> {
  heading: string
  cell: (row: Row) => ReactNode
  /** What the cell says in full, as its tooltip */
  title?: (row: Row) => string
  /** Figures stand under each other at the right edge. */
  figures?: boolean
}

interface DataTableProps<Row> {
  /** The accessible name of the table, and of the region in which it scrolls */
  label: string
  caption?: ReactNode
  columns: Column<Row>[]
  rows: Row[]
  keyOf: (row: Row) => string | number
  /** Said in the place of rows */
  empty?: string
}

/** Rows of a record. It scrolls by itself, also with the keyboard. */
export function DataTable<Row>({ label, caption, columns, rows, keyOf, empty }: DataTableProps<Row>) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached by the keyboard
    <section className="data-table scrolls" aria-label={label} tabIndex={0}>
      <table>
        {caption && <caption>{caption}</caption>}
        <thead>
          <tr>
            {columns.map(({ heading, figures }) => (
              <th key={heading} scope="col" data-figures={figures}>
                {heading}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.length === 0 && empty && (
            <tr>
              <td colSpan={columns.length}>{empty}</td>
            </tr>
          )}
          {rows.map(row => (
            <tr key={keyOf(row)}>
              {columns.map(({ heading, cell, title, figures }) => (
                <td key={heading} title={title?.(row)} data-figures={figures}>
                  {cell(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  )
}
