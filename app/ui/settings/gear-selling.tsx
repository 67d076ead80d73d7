import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** What is sold after fights, for all accounts. */
export function GearSelling() {
  return <NotThereYet what="Gear selling" />
}
