import type { MouseEvent } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import type { Go } from '../navigation/place.ts'
import { ReorderGrip } from '../pieces/reorder/reorderable-list.tsx'
import { type CommitOrder, useReorderableList } from '../pieces/reorder/use-reorderable-list.ts'
import type { PlanSwitches, RowAccount } from './area-switch.ts'
import type { BoardRow } from './board-rows.ts'
import { RunOrderRow } from './run-order-row.tsx'
import type { SavedPlan } from './saved-plan.ts'

interface AreaListProps {
  label: string
  order: RunOrderArea[]
  /** The position of the first row on the whole board */
  first: number
  rows: Record<string, BoardRow>
  plan: SavedPlan
  /** A grip can be taken. */
  writable: boolean
  onCommit: CommitOrder<RunOrderArea>
  onPlanSwitch: PlanSwitches['set']
  account: RowAccount
  runs: ActionRun[]
  editedArea: RunOrderArea | null
  visible: boolean
  instructionsId: string
  go: Go
}

/** One of the two lists of the board */
export function AreaList(props: AreaListProps) {
  const { label, first, rows, plan, writable, onCommit, account, runs, editedArea, visible, instructionsId, go } = props
  const {
    order,
    id: moved,
    kind,
    announcement,
    gripProps,
    listProps,
  } = useReorderableList(props.order, writable, onCommit)
  const isMoving = kind !== undefined

  function openFromRow({ target, currentTarget }: MouseEvent<HTMLElement>) {
    if (!isMoving && !(target as Element).closest('button, input, [popover]'))
      currentTarget.querySelector<HTMLElement>('.area-name')?.click()
  }

  return (
    <>
      <p className="spoken" role="status">
        {announcement}
      </p>
      <ol {...listProps} className="run-order-reorder" aria-label={label}>
        {order.map((area, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the name in the row is the button for the keyboard
          <li
            key={area}
            id={runOrderRowId(area)}
            className="area-row"
            data-reorder-id={area}
            data-reorder={area === moved ? kind : undefined}
            data-edited={area === editedArea || undefined}
            onClick={openFromRow}
          >
            <ReorderGrip
              {...gripProps(area)}
              name={area}
              position={first + index}
              disabled={!plan.isLoaded}
              aria-disabled={!writable || undefined}
              aria-describedby={instructionsId}
            />
            <RunOrderRow
              area={area}
              row={rows[area] as BoardRow}
              account={account}
              runs={runs}
              planOn={plan.isOn(area)}
              planDisabled={!plan.isLoaded || isMoving}
              onPlanSwitch={props.onPlanSwitch}
              edited={area === editedArea}
              visible={visible}
              go={go}
            />
          </li>
        ))}
      </ol>
    </>
  )
}

/** The row gets the focus back when its editor closes. */
export function runOrderRowId(area: RunOrderArea): string {
  return `run-activity-${area.replaceAll(/[^a-zA-Z0-9]/g, '-')}`
}
