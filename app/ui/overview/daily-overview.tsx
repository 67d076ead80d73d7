import './daily-overview.css'
import type { ActionRun } from '../../shared/action-runs.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import { utcDay } from '../../shared/time.ts'
import { selectedAccountKey } from '../feeds/account-identity.ts'
import { useLast } from '../feeds/keyed.ts'
import { tenSeconds, useNowWhen } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { EmptyFamilyNote } from '../pieces/message.tsx'
import { OverviewArenas } from './overview-arenas.tsx'
import { OverviewProgress } from './overview-progress.tsx'
import { OverviewQuests } from './overview-quests.tsx'
import { OverviewResources } from './overview-resources.tsx'
import { OverviewRewards } from './overview-rewards.tsx'

const NO_RUNS: ActionRun[] = []

interface DailyOverviewProps extends Omit<AreaPanelProps, 'client'> {
  client: Client | null
  /** Whether anybody can see the pane */
  visible: boolean
  /** The resource history is open already. */
  inHistory: boolean
}

/** The account’s day: what it owns, what is done and what is left. */
export function DailyOverview({ client, ...rest }: DailyOverviewProps) {
  if (!client) return <EmptyFamilyNote>No account selected.</EmptyFamilyNote>
  return <AccountOverview client={client} {...rest} />
}

function AccountOverview({ client, journal, visible, inHistory, go }: DailyOverviewProps & { client: Client }) {
  const now = useNowWhen(tenSeconds)
  // Reads that fail empty nothing: the first line says why the figures may be old.
  const snapshot = useLast(okSnapshot(client.result), selectedAccountKey(client))
  const runs = journal.byAccount[client.identity?.accountId ?? 0] ?? NO_RUNS
  const usage = client.dailyKeyUsage
  const usedToday = usage?.day === utcDay(now) ? usage.used : {}
  const openHistory = () => go({ to: 'view', view: 'resources' })
  return (
    <>
      <OverviewResources
        client={client}
        snapshot={snapshot}
        usedToday={usedToday}
        now={now}
        onOpenHistory={inHistory ? undefined : openHistory}
      />
      <OverviewProgress client={client} snapshot={snapshot} runs={runs} usedToday={usedToday} visible={visible} />
      <OverviewArenas client={client} snapshot={snapshot} runs={runs} usedToday={usedToday} now={now} />
      <OverviewQuests client={client} snapshot={snapshot} visible={visible} now={now} go={go} />
      <OverviewRewards client={client} snapshot={snapshot} runs={runs} />
    </>
  )
}
