import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** What was done for the account, run by run. */
export function ActionsLog(_props: AreaPanelProps) {
  return <NotThereYet what="The Actions log" />
}
