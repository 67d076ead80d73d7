import type { Client } from '../feeds/workspace-mirror.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** Where the account’s squads and their gear come from. */
export function GearSync(_props: { client: Client | null }) {
  return <NotThereYet what="Gear sync" />
}
