import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** What happened to a client while it was observed. */
export function ClientEvents(_props: AreaPanelProps) {
  return <NotThereYet what="The event log" />
}
