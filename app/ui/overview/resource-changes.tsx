import type { CSSProperties } from 'react'
import type { ResourceDayRow, ResourceMonthRow } from '../../shared/resource-history.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { type Column, DataTable } from '../pieces/data-table.tsx'
import { EmptyFamilyNote } from '../pieces/message.tsx'
import { formatCount } from '../words/figures.ts'
import {
  isResourceShown,
  RESOURCE_ICONS,
  RESOURCE_NAME_OVERRIDES,
  RESOURCE_NAMES,
  resourceLabel,
  resourceSettingsById,
} from '../words/resource-names.ts'

const settings = resourceSettingsById(RESOURCE_NAME_OVERRIDES)
const HEADS = { day: ['In', 'Out'], month: ['Gained', 'Lost'] }

interface ResourceChangeTableProps {
  /** Names the table. */
  label: string
  rows: (ResourceDayRow | ResourceMonthRow)[]
  account: SnapshotAccount | null
  period: 'day' | 'month'
}

/** What came in and went out of each resource, exactly to the last piece. */
export function ResourceChangeTable({ label, rows, account, period }: ResourceChangeTableProps) {
  if (rows.length === 0) return <EmptyFamilyNote>No tracked resource changes this {period}.</EmptyFamilyNote>
  const shown = rows.filter(row => isResourceShown(settings, row.resourceTypeId))
  if (shown.length === 0)
    return (
      <EmptyFamilyNote>
        All tracked resource types this {period} are hidden by your resource-names document.
      </EmptyFamilyNote>
    )
  const exact = shown.map(({ resourceTypeId: id, amountIn, amountOut }) => {
    const name = account?.ResourceBalances.find(balance => balance.ResourceTypeId === id)?.Name
    const [came, went] = [BigInt(amountIn), BigInt(amountOut)]
    return { id, name: resourceLabel(settings, name, RESOURCE_NAMES, id), came, went, net: came - went }
  })
  const [inHead = '', outHead = ''] = HEADS[period]
  const columns: Column<(typeof exact)[number]>[] = [
    {
      heading: 'Resource',
      cell: ({ id, name, came, went }) => (
        <span className="resource-name">
          <ResourceIcon id={id} fallback={period === 'day'} />
          {name}
          <Flow came={came} went={went} />
        </span>
      ),
      title: ({ name }) => name,
    },
    { heading: inHead, cell: row => formatCount(row.came), figures: true },
    { heading: outHead, cell: row => formatCount(row.went), figures: true },
    { heading: 'Net', cell: row => <Net net={row.net} />, figures: true },
  ]
  return <DataTable label={label} columns={columns} rows={exact} keyOf={row => row.id} />
}

/** What came in above, what went out below, on one scale: the longer line won. */
function Flow({ came, went }: { came: bigint; went: bigint }) {
  const most = came > went ? came : went
  const style = (amount: bigint) => ({ '--share': Number(amount) / Number(most || 1n) }) as CSSProperties
  return (
    <span className="flow" aria-hidden="true">
      <i style={style(came)} />
      <i style={style(went)} />
    </span>
  )
}

function Net({ net }: { net: bigint }) {
  const tone = net > 0n ? 'up' : net < 0n ? 'down' : undefined
  return (
    <span data-net={tone}>
      {net > 0n && '+'}
      {formatCount(net)}
    </span>
  )
}

function ResourceIcon({ id, fallback }: { id: number; fallback: boolean }) {
  const file = RESOURCE_ICONS[id]
  if (file) return <img className="resource-icon" src={`./resources/${file}`} alt="" />
  return (
    <span className="resource-icon" aria-hidden="true">
      {fallback && '◇'}
    </span>
  )
}
