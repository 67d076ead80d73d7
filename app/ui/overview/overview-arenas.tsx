import type { ActionRun } from '../../shared/action-runs.ts'
import { resource } from '../../shared/resources.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { LedgerHeads, LedgerTable } from '../pieces/entry.tsx'
import { Section } from '../pieces/section.tsx'
import { formatCount } from '../words/figures.ts'
import { arenaWinsToday } from './arena-wins.ts'
import type { UsedToday } from './key-stocks.ts'

const HEADS = ['Arena', 'Wins today', 'Tokens used', 'Tokens left']

interface OverviewArenasProps {
  client: Client
  snapshot: SnapshotEnvelope | null
  runs: ActionRun[]
  usedToday: UsedToday
  now: number
}

export function OverviewArenas({ client, snapshot, runs, usedToday, now }: OverviewArenasProps) {
  const account = snapshot?.state.Account
  const { classic, tag, live } = arenaWinsToday(client, runs, now)
  const figures = (wins: number | null, token: number, left: number | null | undefined) => [
    wins === null ? <small key="wins">Not recorded</small> : formatCount(wins),
    countOrNull(usedToday[token]),
    countOrNull(left),
  ]
  return (
    <Section id="overview-pvp" title="PvP" aside={<LedgerHeads heads={HEADS} />} foldable>
      <LedgerTable
        label="Arena wins and tokens"
        heads={HEADS}
        rows={[
          {
            icon: 'token-classic',
            name: 'Classic Arena',
            figures: figures(classic, resource.classicToken, account?.ClassicTokens),
          },
          { icon: 'token-tag', name: 'Tag Team Arena', figures: figures(tag, resource.tagToken, account?.TagTokens) },
          { icon: 'token-live', name: 'Live Arena', figures: figures(live, resource.liveToken, account?.LiveTokens) },
        ]}
      />
    </Section>
  )
}

function countOrNull(count: number | null | undefined): string | null {
  return count == null ? null : formatCount(count)
}
