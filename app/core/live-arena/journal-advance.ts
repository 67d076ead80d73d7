import { isDeepStrictEqual } from 'node:util'
import type { RankedQuest } from '../../shared/live-arena-history.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { mergeHistory } from './draft-history.ts'
import type { LiveArenaJourney, PendingAction } from './live-arena-journey.ts'
import { decideLobby, type LobbyAction } from './live-arena-lobby.ts'
import { decideLiveArenaStep } from './live-arena-match.ts'
import type { DayUsage, LiveArenaObservation } from './live-arena-observation.ts'
import { confirmRankedQuestCredits } from './live-arena-quests.ts'
import { resultOf } from './match-results.ts'
import { creditAtResult } from './quest-credits.ts'
import { type DayLedger, emptyDay, isSettled, type LiveArenaRecord, withDay, withoutOldDays } from './session-record.ts'

export interface AdvanceFacts {
  record: LiveArenaRecord
  observation: LiveArenaObservation
  policy: LiveArenaPolicy
  now: number
}

export interface Advance {
  kind: 'hold' | 'wait' | 'action' | 'settled'
  reason: string
  action?: PendingAction | LobbyAction
  /** The record with all that the sample says, but without the step that it asks for. */
  kept: LiveArenaRecord
  /** The record to be saved before the step is taken. */
  next: LiveArenaRecord
}

/** Folds one sample into the record: the lobby first, then the match. */
export function advance(facts: AdvanceFacts): Advance {
  const { record, observation } = facts
  const { journey } = record
  if (journey?.outcome) return leaveMatch(facts, journey)
  if (journey && observation.matchId !== null && isSettled(record, observation.matchId))
    return hold('Observed match already settled', record)
  const isFound = journey !== null && journey.matchId !== null
  return !isFound && showsLobby(facts) ? passLobby(facts, journey) : playMatch(facts, journey)
}

/** Once a match is settled, its result may still tell of quests, and the next lobby begins anew. */
function leaveMatch(facts: AdvanceFacts, settled: LiveArenaJourney): Advance {
  const { record, observation } = facts
  if (observation.phase === 'result') {
    const credited = creditAtResult(record, observation)
    return { kind: 'wait', reason: 'Match already settled', kept: credited, next: credited }
  }
  if (observation.phase !== 'lobby') return playMatch(facts, settled)
  return observation.observedAtMs !== settled.observedAtMs
    ? passLobby(facts, null)
    : hold('Awaiting a lobby captured after the settled match', record)
}

/** An invitation over a search belongs to the lobby in which the search began. */
function showsLobby({ record, observation }: AdvanceFacts): boolean {
  const { phase, matchId, winStreakPopup, dayKey } = observation
  const isInvited = winStreakPopup !== null || record.days[dayKey]?.lobby?.pending
  const isSearching = record.journey !== null && phase === 'matchmaking' && matchId === null
  return phase === 'lobby' || Boolean(isSearching && isInvited)
}

/** What must be done in the lobby, or about the invitation that covers the search, before the match goes on. */
function passLobby(facts: AdvanceFacts, search: LiveArenaJourney | null): Advance {
  const { record, policy, now } = facts
  const { dayKey, revision } = facts.observation
  const known = record.days[dayKey]
  // An invitation may have been answered just before midnight.
  const lobby = known?.lobby ?? (search && record.days[search.dayKey]?.lobby) ?? null
  const inbox = record.inbox ?? []
  if (search && revision < search.revision) return hold('Awaiting the owned matchmaking request', record)

  const usage = higherUsage(facts.observation.usage, known)
  const observation: LiveArenaObservation = { ...facts.observation, usage }
  const inLobby: LiveArenaObservation = { ...observation, phase: 'lobby', matchId: null }
  const reply = decideLobby({ observation: inLobby, policy, now, lobby, inbox, searchPending: search !== null })
  const isChanged = reply.lobby !== lobby || reply.inbox !== inbox
  const next = isChanged
    ? withDay({ ...record, ...(reply.inbox !== inbox && { inbox: reply.inbox }) }, dayKey, {
        ...withUsage(known, search ? known : usage),
        ...(reply.lobby && { lobby: reply.lobby }),
      })
    : record
  if (reply.kind === 'ready') return playMatch({ ...facts, record: next, observation }, search)
  const { kind, reason, action } = reply
  return { kind, reason, action, kept: action ? record : next, next }
}

/** Matches fought by hand count, and a lobby that is behind makes no room for more. */
function higherUsage(observed: DayUsage | null, recorded: DayUsage | undefined): DayUsage | null {
  if (!observed || !recorded) return observed
  return {
    fights: Math.max(observed.fights, recorded.fights),
    losses: Math.max(observed.losses, recorded.losses),
    tokens: Math.max(observed.tokens, recorded.tokens),
  }
}

function withUsage(ledger: DayLedger | undefined, usage: DayUsage | null | undefined): DayLedger {
  const { fights, losses, tokens } = usage ?? emptyDay
  return { ...emptyDay, ...ledger, fights, losses, tokens }
}

function playMatch({ record, observation, policy, now }: AdvanceFacts, last: LiveArenaJourney | null): Advance {
  const reply = decideLiveArenaStep({ observation, policy, journey: last, now })
  const { kind, reason, action } = reply
  const journey = reply.journey && withHistory(reply.journey, observation)
  if (!journey || isSameButForTime(journey, last)) return { kind, reason, kept: record, next: record }
  const ready = last?.matchId === null ? leaveLobby(record, journey, observation) : record
  if (!ready) return hold('Awaiting Win Streak popup disappearance on the assigned match', record)
  const next = { ...ready, journey }
  if (action) {
    const reserved = action.kind === 'find-opponent' ? withSearch(next, journey, observation.usage) : next
    return { kind, reason, action, kept: record, next: reserved }
  }
  const counted = kind === 'settled' ? countMatch(next, journey, creditsAt(observation, journey)) : next
  return { kind, reason, kept: counted, next: counted }
}

/** Most samples of a long wait bring nothing that must outlast the core. */
function isSameButForTime(journey: LiveArenaJourney, last: LiveArenaJourney | null): boolean {
  const { observedAtMs, revision } = journey
  return last !== null && isDeepStrictEqual(journey, { ...last, observedAtMs, revision })
}

function withHistory(journey: LiveArenaJourney, { matchId, draftHistory }: LiveArenaObservation): LiveArenaJourney {
  if (!draftHistory || matchId === null || journey.matchId !== matchId) return journey
  return { ...journey, draftHistory: mergeHistory(journey.draftHistory, draftHistory) }
}

/**
 * The search has led to a match: the lobby's counters are about to move on, and the invitation is gone. Null while it
 * still shows.
 */
function leaveLobby(
  record: LiveArenaRecord,
  journey: LiveArenaJourney,
  { winStreakPopup, observedAtMs, revision, dayKey }: LiveArenaObservation,
): LiveArenaRecord | null {
  const day = journey.dayKey
  const ledger = record.days[day]
  const isAssigned = journey.matchId !== null || journey.liveBinding?.queueAssignment
  if (!ledger || !isAssigned) return record
  const { lobby } = ledger
  const free = withoutReadback(ledger)
  if (journey.matchId === null || !lobby?.pending) return free === ledger ? record : withDay(record, day, free)
  if (winStreakPopup || observedAtMs === lobby.observedAtMs || revision < lobby.pending.revision) return null
  const dismissed = {
    ...lobby,
    pending: null,
    observedAtMs: dayKey === day ? observedAtMs : lobby.observedAtMs,
    dismissedPopup: lobby.pending.popupId ?? null,
  }
  return withDay(record, day, { ...free, lobby: dismissed })
}

/** The last match can no longer be told from the lobby's counters. */
function withoutReadback(ledger: DayLedger): DayLedger {
  const matchId = ledger.matches.at(-1)
  const result = matchId === undefined ? undefined : ledger.results?.[matchId]
  if (matchId === undefined || !result?.questReadback) return ledger
  const { questReadback, ...kept } = result
  return { ...ledger, results: { ...ledger.results, [matchId]: kept } }
}

function withSearch(record: LiveArenaRecord, { dayKey }: LiveArenaJourney, usage: DayUsage | null): LiveArenaRecord {
  return withoutOldDays(withDay(record, dayKey, withUsage(record.days[dayKey], usage)))
}

function creditsAt(observation: LiveArenaObservation, { liveBinding, outcome }: LiveArenaJourney): RankedQuest[] {
  if (observation.phase !== 'result' || !outcome) return []
  return confirmRankedQuestCredits(liveBinding?.advancedQuests ?? [], observation.quests, outcome)
}

/** Counts a settled match on the day on which it began. */
export function countMatch(
  record: LiveArenaRecord,
  journey: LiveArenaJourney,
  credits: RankedQuest[],
): LiveArenaRecord {
  const { dayKey, matchId, outcome } = journey
  const { fights, losses, tokens, matches, results, ...ledger } = withUsage(record.days[dayKey], record.days[dayKey])
  const id = matchId as string
  return withDay({ ...record, journey }, dayKey, {
    ...ledger,
    fights: fights + 1,
    losses: losses + (outcome === 'loss' ? 1 : 0),
    tokens: tokens + 1,
    matches: [...matches, id],
    results: { ...results, [id]: resultOf(journey, credits) },
  })
}

function hold(reason: string, record: LiveArenaRecord): Advance {
  return { kind: 'hold', reason, kept: record, next: record }
}
