import type { TagArenaHistoryRow } from '../../../shared/settings/tag-arena.ts'
import { AccountPolls, useAccountPoll } from '../../feeds/account-polls.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { AlertBanner } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { ArenaBattleHistory, HISTORY_POLL_MS } from '../arena/battle-history.tsx'
import { type ArenaBattle, championsIn } from '../arena/battle-words.ts'

const histories = new AccountPolls(({ accountId }) => window.api.getTagArenaHistory(accountId), HISTORY_POLL_MS)

export function TagBattles({ client }: { client: Client }) {
  const { status, error } = useAccountPoll(histories, client.identity)
  return (
    <>
      {error !== null && <AlertBanner tone="error">Tag Team Arena history: {error}</AlertBanner>}
      <Section title="Battle history" label="Tag Team Arena battle history">
        {(status || !client.identity) && (
          <ArenaBattleHistory area="Tag Team Arena" battles={(status ?? []).map(battleOf)} />
        )}
      </Section>
    </>
  )
}

function battleOf({ attemptId, result, startedAt, finishedAt, ...row }: TagArenaHistoryRow): ArenaBattle {
  return {
    id: attemptId,
    result,
    opponent: row.opponentName || `opponent ${row.opponentId}`,
    clan: row.clanName,
    power: row.opponentTeamsPower ?? null,
    teams: Array.isArray(row.teamChampionIds) ? row.teamChampionIds.map(championsIn) : [],
    startedAt,
    finishedAt,
  }
}
