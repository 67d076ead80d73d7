import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** Every line that the engine printed, for developers. */
export function DiagnosticLog(_props: AreaPanelProps) {
  return <NotThereYet what="The diagnostic log" />
}
