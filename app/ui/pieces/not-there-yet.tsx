import { EmptyFamilyNote } from './message.tsx'

/** Holds the place of a part that is still to come. */
export function NotThereYet({ what }: { what: string }) {
  return <EmptyFamilyNote>{what} is not there yet.</EmptyFamilyNote>
}
