import type { MatchOutcome } from '../../shared/live-arena-history.ts'
import { countMatch } from './journal-advance.ts'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import type { ArenaSample } from './live-arena-observation.ts'
import { withoutPending } from './refused-steps.ts'
import { isSettled, type LiveArenaRecord } from './session-record.ts'

/** Gives the match up without a result, and with it whatever was asked about its invitation. */
export function releaseJourney(record: LiveArenaRecord, releasedQueueAtMs: number): LiveArenaRecord {
  return record.journey ? { ...withoutInvitation(record), journey: null, releasedQueueAtMs } : record
}

/** The match goes on, but nobody knows what became of the last step: what the game still asks for is answered anew. */
export function reopenJourney(record: LiveArenaRecord, startedAtMs: number): LiveArenaRecord {
  const { journey } = record
  if (!journey) return record
  const { pending } = journey
  const open = pending && pending.kind !== 'find-opponent' ? withoutPending(journey, pending) : journey
  const reopened = { ...open, startedAtMs, finishReserved: false, autoRequested: false }
  return { ...withoutInvitation(record), journey: reopened }
}

function withoutInvitation(record: LiveArenaRecord): LiveArenaRecord {
  const days = Object.entries(record.days).map(([day, { lobby, ...ledger }]) => [
    day,
    { ...ledger, ...(lobby && { lobby: { ...lobby, pending: null } }) },
  ])
  return { ...record, days: Object.fromEntries(days) }
}

/** Nobody knows what became of the rewards that were asked for: those that the lobby still offers are asked for anew. */
export function reopenRewards(record: LiveArenaRecord): LiveArenaRecord {
  const rewards = record.rewards?.filter(row => row.confirmedAtMs !== undefined)
  return rewards?.length === record.rewards?.length ? record : { ...record, rewards }
}

/** Counts the match whose result nobody saw, when the counters of its day tell how it ended; else gives it up. */
export function endInLobby(record: LiveArenaRecord, lobby: ArenaSample): LiveArenaRecord {
  const { journey } = record
  const { observedAtMs, assignedMatchId } = lobby
  const { queueAssignment, previousAssignment } = journey?.liveBinding ?? {}
  const latest = assignedMatchId === previousAssignment ? null : assignedMatchId
  const matchId = journey?.matchId ?? queueAssignment ?? latest
  const outcome = journey && outcomeInLobby(journey, lobby)
  if (!matchId || !outcome || isSettled(record, matchId)) return releaseJourney(record, observedAtMs)
  const settled: LiveArenaJourney = { ...journey, matchId, phase: 'result', pending: null, outcome, observedAtMs }
  return countMatch(record, settled, [])
}

function outcomeInLobby(
  { dayKey, liveBinding }: LiveArenaJourney,
  { dayKey: today, usage }: ArenaSample,
): MatchOutcome | null {
  const { startBattles, startVictories } = liveBinding ?? {}
  if (!usage || dayKey !== today || usage.fights !== (startBattles ?? Number.NaN) + 1) return null
  const won = usage.fights - usage.losses - (startVictories ?? Number.NaN)
  return won === 1 ? 'win' : won === 0 ? 'loss' : null
}
