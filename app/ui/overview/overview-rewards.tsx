import type { ActionRun } from '../../shared/action-runs.ts'
import type { PlaytimeRewards, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import { useTimed } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Entry, Report } from '../pieces/entry.tsx'
import { Track } from '../pieces/measure.tsx'
import { Section } from '../pieces/section.tsx'
import { describeClientStatus } from '../words/client-status.ts'
import { loyaltyRewardStatus, playtimeCountdownText } from './reward-words.ts'

interface OverviewRewardsProps {
  client: Client
  snapshot: SnapshotEnvelope | null
  runs: ActionRun[]
}

export function OverviewRewards({ client, snapshot, runs }: OverviewRewardsProps) {
  const login = useTimed(now => loyaltyRewardStatus(client, runs, now))
  const rewards = snapshot?.state.Account?.PlaytimeRewards ?? null
  const isCurrent = useTimed(now => now < instantOf(rewards?.ResetAtUtc))
  return (
    <Section id="overview-rewards" title="Rewards" foldable>
      <ul>
        <Report name="Daily login reward">{login}</Report>
        {rewards && isCurrent ? (
          <PlaytimeEntry client={client} rewards={rewards} />
        ) : (
          <Entry name="Playtime rewards" value={null} />
        )}
      </ul>
    </Section>
  )
}

function PlaytimeEntry({ client, rewards }: { client: Client; rewards: PlaytimeRewards }) {
  const { Collected, Total } = rewards
  const left = useTimed(now => playtimeCountdownText(rewards, now, describeClientStatus(client, now).tone === 'ok'))
  if (Total === 0) return <Report name="Playtime rewards">None available</Report>
  return (
    <Entry name="Playtime rewards" value={`${Collected} / ${Total}`}>
      <span className="wide">
        {left}
        <Track label="Playtime rewards collected" value={Collected} max={Total} progress />
      </span>
    </Entry>
  )
}
