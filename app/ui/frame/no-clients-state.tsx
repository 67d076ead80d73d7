import { EmptyState, Loading } from '../pieces/message.tsx'

const STEPS = [
  'Launch one or more Raid: Shadow Legends clients and wait for the game window to come up.',
  'If a running client still does not appear, restart this app with administrator rights — the client scan cannot see elevated game processes from a non-elevated app.',
  'Keep this window open: the scan re-runs continuously and tabs appear on their own.',
]

/** What to do while no game runs. */
export function NoClientsState({ waiting }: { waiting: boolean }) {
  if (waiting) return <Loading>waiting for the first workspace mirror…</Loading>
  return (
    <EmptyState title="No Raid clients detected" steps={STEPS}>
      <p>
        Tabs appear automatically when the main process's client scan finds running Raid: Shadow Legends clients — there
        is nothing to add by hand.
      </p>
    </EmptyState>
  )
}
