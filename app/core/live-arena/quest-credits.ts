import type { RankedQuest } from '../../shared/live-arena-history.ts'
import { confirmRankedQuestCredits, pendingRankedQuestCredits, type RankedQuestRow } from './live-arena-quests.ts'
import type { QuestReadback } from './match-results.ts'
import { type LiveArenaRecord, withDay } from './session-record.ts'

/** What a lobby counts, and the quests that it shows. */
interface LobbyCounters extends Omit<QuestReadback, 'baselines'> {
  dayKey: string
  quests: RankedQuestRow[]
}

/** Credits the quests that a result screen shows as moved on by its match. */
export function creditAtResult(record: LiveArenaRecord, { quests }: Pick<LobbyCounters, 'quests'>): LiveArenaRecord {
  const { journey } = record
  if (!journey?.outcome || journey.matchId === null) return record
  const match = { dayKey: journey.dayKey, matchId: journey.matchId }
  return credit(record, match, quests, journey.liveBinding?.advancedQuests ?? [])
}

/** Credits the quests of the day's last match, as long as the lobby counts no other match since. */
export function creditInLobby(record: LiveArenaRecord, counters: LobbyCounters): LiveArenaRecord {
  const { journey } = record
  const { dayKey, quests } = counters
  const isNextUnderWay =
    journey && !journey.outcome && (journey.matchId !== null || journey.liveBinding?.queueAssignment)
  const matchId = record.days[dayKey]?.matches.at(-1)
  if (quests.length === 0 || isNextUnderWay || matchId === undefined) return record
  const result = record.days[dayKey]?.results?.[matchId]
  const readback = result?.questReadback
  if (!readback) return record
  const isSameCount = (['startedUtc', 'tokens', 'battles', 'victories'] as const).every(
    name => counters[name] === readback[name],
  )
  return isSameCount ? credit(record, { dayKey, matchId }, quests, readback.baselines) : record
}

/** The same record when the game has moved on nothing new. */
function credit(
  record: LiveArenaRecord,
  { dayKey, matchId }: { dayKey: string; matchId: string },
  rows: RankedQuestRow[],
  owed: RankedQuest[],
): LiveArenaRecord {
  const ledger = record.days[dayKey]
  const result = ledger?.results?.[matchId]
  if (!result) return record
  const { questReadback: readback, questCredits: known = [], ...kept } = result
  const fresh = pendingRankedQuestCredits(confirmRankedQuestCredits(owed, rows, result.outcome), result.outcome, known)
  if (fresh.length === 0) return record
  const questCredits = [...known, ...fresh]
  const baselines = pendingRankedQuestCredits(readback?.baselines ?? [], result.outcome, questCredits)
  const credited = {
    ...kept,
    questCredits,
    ...(readback && baselines.length > 0 && { questReadback: { ...readback, baselines } }),
  }
  const results = { ...ledger.results, [matchId]: credited }
  return withDay(record, dayKey, { ...ledger, results })
}
