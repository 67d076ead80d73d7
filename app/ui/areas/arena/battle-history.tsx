/*
 * Shows an arena's recorded battles as a line of totals and a table, newest first. The totals
 * count every battle that is passed in, while the table is cut to the latest ones. Classic and Tag
 * Team Arena share the component and differ in their columns: Tag Team has three team columns and
 * a start time, Classic has one team and a shortened power with the full figure as its title.
 */
import './arena.css'
import { type Column, DataTable } from '../../pieces/data-table.tsx'
import { Note } from '../../pieces/message.tsx'
import { type State, StateLabel } from '../../pieces/state.tsx'
import { formatCount, formatLocalDateTime } from '../../words/figures.ts'
import { useChampions } from '../champions.ts'
import { type ArenaBattle, battleSummary, formatCompactPower } from './battle-words.ts'

interface ArenaBattleHistoryProps {
  area: 'Classic Arena' | 'Tag Team Arena'
  /** Oldest first */
  battles: ArenaBattle[]
}

export const HISTORY_POLL_MS = 3000
/**
 * Limits the table only. Of 60 battles, oldest first, the rows are the 60th down to the 11th, and
 * the summary still counts 60.
 */
const SHOWN_BATTLES = 50

/**
 * Keyed by the engine's own words. A word that is not here is shown as it came, with the state
 * `uncertain`.
 */
const STATES: Record<string, State> = {
  win: 'done',
  loss: 'missed',
  draw: 'idle',
  pending: 'waiting',
  unknown: 'uncertain',
  'not-executed': 'off',
}

export function ArenaBattleHistory({ area, battles }: ArenaBattleHistoryProps) {
  const { nameOf } = useChampions()
  // The `||` covers both a team that was not recorded, which gives undefined, and an empty one,
  // which joins to an empty text.
  const namesOf = (team: number[] | undefined) => team?.map(nameOf).join(', ') || '—'
  const isTag = area === 'Tag Team Arena'
  const teams = isTag ? ['Team 1', 'Team 2', 'Team 3'] : ['Champions']
  // A column that one arena lacks stands here as false and is filtered out before the table gets
  // the list.
  const columns: (Column<ArenaBattle> | false)[] = [
    {
      heading: 'Result',
      cell: ({ result }) => <StateLabel state={STATES[result] ?? 'uncertain'}>{result}</StateLabel>,
    },
    {
      heading: 'Opponent',
      cell: ({ opponent, clan }) => (clan ? `${opponent} · ${clan}` : opponent),
      title: ({ opponent }) => opponent,
    },
    isTag
      ? { heading: 'Power', cell: ({ power }) => formatCount(power), figures: true }
      : {
          heading: 'Power',
          cell: ({ power }) => formatCompactPower(power),
          title: ({ power }) => formatCount(power),
          figures: true,
        },
    ...teams.map((heading, team) => ({
      heading,
      // The column's place is the index into `teams`, so the headings must keep the order of the
      // recorded teams.
      cell: (battle: ArenaBattle) => <span className="battle-team">{namesOf(battle.teams[team])}</span>,
      title: (battle: ArenaBattle) => namesOf(battle.teams[team]),
    })),
    isTag && { heading: 'Started', cell: ({ startedAt }) => <FightTime at={startedAt} /> },
    { heading: 'Finished', cell: ({ finishedAt }) => <FightTime at={finishedAt} /> },
  ]
  return (
    <>
      <p className="battle-summary">{battleSummary(battles)}</p>
      {battles.length === 0 ? (
        <Note>No {area} battles recorded for this account.</Note>
      ) : (
        <DataTable
          label={`${area} latest ${battles.length} fights, scroll for older fights`}
          columns={columns.filter(column => column !== false)}
          rows={battles.slice(-SHOWN_BATTLES).reverse()}
          keyOf={battle => battle.id}
        />
      )}
      <Note>Up to 50 recent fights are shown. Unknown outcomes are not counted as wins or losses.</Note>
    </>
  )
}

/**
 * A battle without a finish time gets a dash instead of a time element.
 */
function FightTime({ at }: { at: string | null }) {
  return at ? <time dateTime={at}>{formatLocalDateTime(at)}</time> : '—'
}
