import type { Client } from '../feeds/workspace-mirror.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

export interface DailyOverviewProps extends Omit<AreaPanelProps, 'client'> {
  client: Client | null
  /** Whether anybody can see the pane */
  visible: boolean
}

/** The account’s day: what it owns, what is done and what is left. */
export function DailyOverview(_props: DailyOverviewProps) {
  return <NotThereYet what="The daily overview" />
}
