import type { ViewIdentity } from '../../shared/snapshot/snapshot.ts'
import { DataTable } from '../pieces/data-table.tsx'
import { EmptyFamilyNote, Note } from '../pieces/message.tsx'
import { Family, FamilyError } from './family.tsx'

interface VisibleScreensProps {
  viewsError: string | null
  views: ViewIdentity[] | null
}

export function VisibleScreens({ viewsError, views }: VisibleScreensProps) {
  const count = views ? `${views.length} visible` : 'inventory unavailable'
  const hasUnknown = views?.some(view => view.ContextClass === '')
  return (
    <Family title="Visible screens at capture time" state={views ? 'idle' : 'failed'} status={count}>
      {!views && <FamilyError sentence={viewsError ?? 'View inventory state is not resolvable in this snapshot.'} />}
      {views?.length === 0 && (
        <EmptyFamilyNote>
          no visible screens in this sample — the inventory read succeeded and reported none
        </EmptyFamilyNote>
      )}
      {views && views.length > 0 && (
        <DataTable
          label="Visible screens"
          rows={views}
          keyOf={view => view.Key}
          columns={[
            { heading: 'Key', cell: view => view.Key },
            { heading: 'State', cell: view => view.State },
            { heading: 'Visibility', cell: view => view.Visibility },
            {
              heading: 'Context class',
              cell: view =>
                view.ContextClass ? (
                  <span className="mono">{view.ContextClass}</span>
                ) : (
                  <small>context class not resolved</small>
                ),
            },
          ]}
        />
      )}
      <Note>
        {count} · screen identity only: a detected screen does not mean its contents are read. Per-capability status is
        in Observation capabilities.
        {hasUnknown && ' An empty context class means this sample did not resolve that view’s context identity.'}
      </Note>
    </Family>
  )
}
