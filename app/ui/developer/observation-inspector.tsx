import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** Everything that the last read of a client holds. */
export function ObservationInspector(_props: AreaPanelProps) {
  return <NotThereYet what="The observation inspector" />
}
