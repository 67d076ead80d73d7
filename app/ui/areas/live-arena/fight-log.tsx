import type { DraftTeam, LiveArenaHistoryEntry } from '../../../shared/live-arena-history.ts'
import { AccountPolls, useAccountPoll } from '../../feeds/account-polls.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { type Column, DataTable } from '../../pieces/data-table.tsx'
import { AlertBanner, Loading, Note, StatusLine } from '../../pieces/message.tsx'
import { StateLabel } from '../../pieces/state.tsx'
import { questDescription } from '../../words/quest-words.ts'
import { HISTORY_POLL_MS } from '../arena/battle-history.tsx'
import { useChampions } from '../champions.ts'

const histories = new AccountPolls(({ accountId }) => window.api.getLiveArenaHistory(accountId), HISTORY_POLL_MS)

const columns: Column<LiveArenaHistoryEntry>[] = [
  { heading: 'Result', cell: fight => <Result {...fight} /> },
  {
    heading: 'Date (UTC)',
    cell: ({ observedAt, dayKey }) => observedAt?.slice(0, 19).replace('T', ' ') ?? `${dayKey} (start day)`,
  },
  { heading: 'Your team', cell: ({ draft }) => <Team team={draft?.player} /> },
  { heading: 'Opponent team', cell: ({ draft }) => <Team team={draft?.opponent} /> },
]

export function FightLog({ client }: { client: Client }) {
  const { status, error } = useAccountPoll(histories, client.identity)
  if (!client.identity) return <StatusLine>Waiting for an account snapshot.</StatusLine>
  if (error !== null) return <AlertBanner tone="error">Live Arena fight log unavailable.</AlertBanner>
  if (!status) return <Loading>Loading fight log…</Loading>
  if (status.length === 0) return <Note>No recorded Live Arena fights for this account.</Note>
  return (
    <DataTable
      label="Live Arena fight log"
      caption="Recent Live Arena fights"
      columns={columns}
      rows={status}
      keyOf={fight => fight.matchId}
    />
  )
}

function Result({ outcome, questCredits = [] }: LiveArenaHistoryEntry) {
  return (
    <>
      {outcome === 'win' && <StateLabel state="done">Win</StateLabel>}
      {outcome === 'loss' && <StateLabel state="missed">Loss</StateLabel>}
      {outcome === null && <StateLabel state="uncertain">Unknown</StateLabel>}
      {questCredits.map(quest => (
        <p key={quest.prototypeId} className="note credit">
          Advanced quest credited · {questDescription(quest.prototypeId, 1) ?? `Quest ${quest.prototypeId}`}
        </p>
      ))}
    </>
  )
}

function Team({ team }: { team: DraftTeam | undefined }) {
  const { nameOf } = useChampions()
  if (!team) return <Note>Draft unavailable</Note>
  const { playerName, clanName, championIds, bannedSlot } = team
  return (
    <>
      <b>{playerName ?? 'Unknown player'}</b>
      {clanName && ` · ${clanName}`}
      {championIds.length === 0 ? (
        <Note>No picks recorded</Note>
      ) : (
        <ul className="picks">
          {championIds.map((typeId, slot) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a slot is the place of its pick
            <li key={slot}>
              {slot === bannedSlot ? (
                <>
                  <s>{nameOf(typeId)}</s>
                  <span className="spoken"> (banned)</span>
                </>
              ) : (
                nameOf(typeId)
              )}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
