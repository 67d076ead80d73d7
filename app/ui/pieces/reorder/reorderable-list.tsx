import './reorderable-list.css'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { twoDigits } from '../../words/figures.ts'
import type { ItemId } from './rows.ts'
import { type CommitOrder, useReorderableList } from './use-reorderable-list.ts'

export const REORDER_INSTRUCTIONS =
  'Drag a grip to reorder. With a grip focused, press Space or Enter to grab, use the arrow keys to move, and press Enter to drop. Escape cancels.'

interface ReorderGripProps extends ComponentProps<'button'> {
  name: string
  /** From 0 */
  position: number
}

export function ReorderGrip({ name, position, className = '', ...rest }: ReorderGripProps) {
  return (
    <button
      type="button"
      aria-label={`Reorder ${name}`}
      title={`Drag to reorder ${name}`}
      {...rest}
      className={`drag-grip ${className}`}
    >
      <span className="grip-glyph" aria-hidden="true">
        ⠿
      </span>
      {/* Drawn, not written: nothing to call the grip by. */}
      <span aria-hidden="true" data-place={twoDigits(position + 1)} />
    </button>
  )
}

interface ReorderableListProps<Id> {
  label: string
  order: Id[]
  writable: boolean
  name: (item: Id) => string
  onChange: CommitOrder<Id>
  className?: string
  /** What stands in a row behind its grip, the name in a `.list-name`. `moving`: some row of the list is being moved. */
  children: (item: Id, index: number, moving: boolean) => ReactNode
}

export function ReorderableList<Id extends ItemId>(props: ReorderableListProps<Id>) {
  const { label, order, writable, name, onChange, className = '', children } = props
  const canMove = writable && order.length > 1
  const list = useReorderableList(order, canMove, onChange, name)
  const instructionsId = useId()
  return (
    <>
      <p id={instructionsId} className="spoken">
        {REORDER_INSTRUCTIONS}
      </p>
      <p className="spoken" role="status">
        {list.announcement}
      </p>
      <ol {...list.listProps} aria-label={label} className={`run-order-reorder order-list ${className}`}>
        {list.order.map((item, index) => (
          <li key={item} data-reorder-id={item} data-reorder={item === list.id ? list.kind : undefined}>
            <ReorderGrip
              {...list.gripProps(item)}
              name={name(item)}
              position={index}
              disabled={!canMove}
              aria-describedby={instructionsId}
            />
            {children(item, index, list.id !== null)}
          </li>
        ))}
      </ol>
    </>
  )
}
