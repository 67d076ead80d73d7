import './run-order-list.css'
import { memo } from 'react'
import { RUN_ORDER_AREAS, type RunOrderArea } from '../../shared/run-order.ts'
import { AreaIcon } from '../look/icon.tsx'
import type { AreaSlug } from '../look/icons.ts'
import type { Go } from '../navigation/place.ts'
import { areaSlug } from '../pieces/banner/banner-art.ts'
import { twoDigits } from '../words/figures.ts'

interface RunOrderListProps {
  /** The area whose editor is open */
  editedArea: RunOrderArea | null
  go: Go
}

/** The areas in their default order. Each opens its editor, and closes it again. */
export const RunOrderList = memo(function RunOrderList({ editedArea, go }: RunOrderListProps) {
  return (
    <ol className="run-order" aria-label="Activity priority">
      {RUN_ORDER_AREAS.map((area, index) => (
        <li key={area} id={runOrderRowId(area)}>
          <button
            type="button"
            aria-expanded={area === editedArea}
            onClick={event =>
              go(area === editedArea ? { to: 'close' } : { to: 'area', area, opener: event.currentTarget })
            }
          >
            <span>{twoDigits(index + 1)}</span>
            <AreaIcon area={areaSlug(area) as AreaSlug} />
            <span className="area-name cut">{area}</span>
          </button>
        </li>
      ))}
    </ol>
  )
})

export function runOrderRowId(area: RunOrderArea): string {
  return `run-activity-${area.replaceAll(/[^a-zA-Z0-9]/g, '-')}`
}
