import { memo, useLayoutEffect, useMemo } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { PausePreset } from '../../shared/requests.ts'
import { utcDay } from '../../shared/time.ts'
import { useAccountProfile } from '../feeds/account-profile-view.ts'
import { useBotState } from '../feeds/bot-state.ts'
import { useChampionCatalog } from '../feeds/champion-catalog.ts'
import { useSteady } from '../feeds/keyed.ts'
import { useRoutineStatus } from '../feeds/routine-status.ts'
import { useNowWhen } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { LiveryChoice } from '../look/heraldry.ts'
import type { Go } from '../navigation/place.ts'
import { describeClientStatus } from '../words/client-status.ts'
import type { Pulse } from './card-status.ts'
import { fleetCardSummary } from './card-summary.ts'
import { isUnread } from './client-fault.ts'
import { FleetCard } from './fleet-card.tsx'
import { recentActivity } from './recent-activity.ts'

interface ClientCardProps {
  client: Client
  /** The account’s own, newest first */
  runs: ActionRun[]
  demo: boolean
  /** The card of the strip: it chooses nothing. */
  mini: boolean
  /** How many accounts hang in the rail */
  count: number
  selected: boolean
  pausePreset: PausePreset
  livery: LiveryChoice | null
  onPulse: (client: Client, pulse: Pulse) => void
  go: Go
}

/** Follows one client. Its card is drawn again only when it says something else. */
export const ClientCard = memo(function ClientCard({ client, runs, onPulse, ...card }: ClientCardProps) {
  const { identity } = client
  const { status: routine, error: routineError } = useRoutineStatus(identity)
  const botState = useBotState(identity)
  const { names } = useChampionCatalog()
  const now = useNowWhen(now => `${describeClientStatus(client, now).label} ${isUnread(client, now)} ${utcDay(now)}`)
  const recent = useMemo(() => recentActivity(runs, names), [runs, names])
  const profile = useSteady(useAccountProfile(client, card.demo))
  const facts = { client, demo: card.demo, botState, routine, routineError, runs, recent, now }
  const summary = useSteady(fleetCardSummary(facts))
  const { pulse } = summary
  useLayoutEffect(() => onPulse(client, pulse), [onPulse, client, pulse])
  return <FleetCard {...card} summary={summary} profile={profile} />
})
