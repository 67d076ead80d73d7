import type { MatchOutcome } from '../../shared/live-arena-history.ts'
import { countMatch } from './journal-advance.ts'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import type { ArenaFacts } from './live-arena-observation.ts'
import { withoutPending } from './refused-steps.ts'
import { isSettled, type LiveArenaRecord, withDay } from './session-record.ts'

/** Gives the match up without a result, and with it whatever was asked of the game in the lobby. */
export function releaseJourney(record: LiveArenaRecord, releasedQueueAtMs: number): LiveArenaRecord {
  const { journey } = record
  if (!journey) return record
  const ledger = record.days[journey.dayKey]
  const { pending } = ledger?.lobby ?? {}
  const released = { ...record, journey: null, releasedQueueAtMs }
  if (!ledger?.lobby || !pending) return released
  const lobby = { ...ledger.lobby, pending: null, dismissedPopup: pending.popupId ?? ledger.lobby.dismissedPopup }
  return withDay(released, journey.dayKey, { ...ledger, lobby })
}

/** The match goes on, but nobody knows what became of the last step: what the game still asks for is answered anew. */
export function reopenJourney(record: LiveArenaRecord, startedAtMs: number): LiveArenaRecord {
  const { journey } = record
  if (!journey) return record
  const { pending } = journey
  const open = pending && pending.kind !== 'find-opponent' ? withoutPending(journey, pending) : journey
  return { ...record, journey: { ...open, startedAtMs, finishReserved: false, autoRequested: false } }
}

/** Counts the match whose result nobody saw, when the counters of its day tell how it ended; else gives it up. */
export function endInLobby(record: LiveArenaRecord, observation: ArenaFacts): LiveArenaRecord {
  const { journey } = record
  const matchId = journey?.matchId ?? journey?.liveBinding?.queueAssignment
  const outcome = journey && outcomeInLobby(journey, observation)
  if (!matchId || !outcome || isSettled(record, matchId)) return releaseJourney(record, observation.observedAtMs)
  const { observedAtMs } = observation
  const settled: LiveArenaJourney = { ...journey, matchId, phase: 'result', pending: null, outcome, observedAtMs }
  return countMatch(record, settled, [])
}

function outcomeInLobby(
  { dayKey, startTokens, liveBinding }: LiveArenaJourney,
  { dayKey: today, tokens, usage }: ArenaFacts,
): MatchOutcome | null {
  const { startBattles, startVictories } = liveBinding ?? {}
  if (!usage || dayKey !== today || tokens !== startTokens - 1 || usage.fights !== (startBattles ?? Number.NaN) + 1)
    return null
  const won = usage.fights - usage.losses - (startVictories ?? Number.NaN)
  return won === 1 ? 'win' : won === 0 ? 'loss' : null
}
