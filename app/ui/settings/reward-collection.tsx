import type { Client } from '../feeds/workspace-mirror.ts'
import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** Which rewards are collected for the account by themselves. */
export function RewardCollection(_props: { client: Client | null }) {
  return <NotThereYet what="Reward collection" />
}
