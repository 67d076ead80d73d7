import type { ClassicArenaHistoryRow } from '../../../shared/settings/classic-arena.ts'
import { AccountPolls, useAccountPoll } from '../../feeds/account-polls.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { AlertBanner, EditorUnavailableNotice } from '../../pieces/message.tsx'
import { ArenaBattleHistory, HISTORY_POLL_MS } from '../arena/battle-history.tsx'
import { type ArenaBattle, championsIn } from '../arena/battle-words.ts'

const histories = new AccountPolls(({ accountId }) => window.api.getClassicArenaHistory(accountId), HISTORY_POLL_MS)

export function ClassicBattles({ client }: { client: Client }) {
  const { status, error } = useAccountPoll(histories, client.identity)
  if (!client.identity)
    return (
      <EditorUnavailableNotice
        title="Battle history unavailable"
        detail="Waiting for an account snapshot to load Classic Arena battle history."
      />
    )
  if (error !== null) return <AlertBanner tone="error">Classic Arena history: {error}</AlertBanner>
  return (
    <section aria-label="Classic Arena battle history">
      {status && <ArenaBattleHistory area="Classic Arena" battles={status.map(battleOf)} />}
    </section>
  )
}

function battleOf({ battleId, result, startedAt, finishedAt, ...row }: ClassicArenaHistoryRow): ArenaBattle {
  return {
    id: battleId,
    result,
    opponent: row.playerName ?? '',
    clan: row.clanName,
    power: row.teamPower ?? null,
    teams: [championsIn(row.championIds)],
    startedAt,
    finishedAt,
  }
}
