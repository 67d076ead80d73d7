import { NotThereYet } from '../../pieces/not-there-yet.tsx'

interface TeamGearProps {
  areaId: string
  accountId: number | null
}

/** Which team and gear an area fights with, under the tab "Team" of its editor. */
export function TeamGear(_props: TeamGearProps) {
  return <NotThereYet what="The choice of team and gear" />
}
