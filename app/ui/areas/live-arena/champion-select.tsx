import type { AreaPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'

/** Who is picked, banned and leads in the Live Arena. */
export function ChampionSelect(_props: AreaPanelProps) {
  return <NotThereYet what="The champion select setup" />
}
