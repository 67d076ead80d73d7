import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** What came in and went out, day by day. */
export function ResourceHistoryView(_props: AreaPanelProps) {
  return <NotThereYet what="The resource history" />
}
