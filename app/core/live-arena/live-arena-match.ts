import type { MatchOutcome } from '../../shared/live-arena-history.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { MINUTE_MS, utcDay } from '../../shared/time.ts'
import { type DraftFacts, selectHeroes, TEAM_SIZE, validTeamSelections } from './draft-selection.ts'
import { type LiveArenaJourney, type PendingAction, PHASES } from './live-arena-journey.ts'
import { FRESH_MS, type LiveArenaObservation } from './live-arena-observation.ts'

const JOURNEY_MS = 25 * MINUTE_MS

interface MatchFacts {
  observation: LiveArenaObservation
  policy: LiveArenaPolicy
  /** The account's match; null when there is none. */
  journey: LiveArenaJourney | null
  now: number
}

/**
 * `hold`: something is wrong or unproven. `wait`: what must come next does not show yet. A reply with a new journey may
 * be acted on only when that journey was saved.
 */
interface LiveArenaReply {
  kind: 'hold' | 'wait' | 'action' | 'settled'
  reason: string
  journey: LiveArenaJourney | null
  action?: PendingAction
  outcome?: MatchOutcome
}

type Draft = LiveArenaObservation & DraftFacts

/** The next step of one ranked match, from one fresh sample. */
export function decideLiveArenaStep({ observation, policy, journey, now }: MatchFacts): LiveArenaReply {
  if (!journey) return requestSearch({ observation, policy, now })
  if (!isFresh(observation, now)) return hold(STALE, journey)
  if (journey.outcome) return wait('Match already settled', journey)
  if (journey.matchId !== null && journey.matchId !== observation.matchId)
    return hold('Live Arena match identity mismatch', journey)
  if (observation.revision < journey.revision) return hold('Draft revision or read time regressed', journey)

  const isLater = observation.observedAtMs !== journey.observedAtMs
  const showsMore = isLater && observation.phase === journey.phase && observation.phase !== 'lobby'
  if (observation.revision > journey.revision || showsMore) return follow({ observation, policy, journey, now })
  if (isExpired(journey, observation)) return hold('Journey timed out awaiting readback', journey)
  // A sample that was recorded tells its cause again, but asks for nothing twice.
  const again = isLater ? null : follow({ observation, policy, journey, now })
  return again?.kind === 'hold' || again?.kind === 'wait'
    ? { ...again, journey }
    : wait('Awaiting a newer revision', journey)
}

const STALE = 'Fresh game-day observation required'

export function isFresh({ observedAtMs }: Pick<LiveArenaObservation, 'observedAtMs'>, now: number): boolean {
  return observedAtMs <= now && now - observedAtMs <= FRESH_MS
}

/** Why no ranked search may start from this lobby; null when one may. */
export function lobbyPrecondition({ observation, policy, now }: Omit<MatchFacts, 'journey'>): string | null {
  const { phase, dayKey, windowClosesAtMs } = observation
  if (!isFresh(observation, now)) return STALE
  if (!policy.enabled) return 'Live Arena disabled'
  if (phase !== 'lobby') return 'No owned matchmaking request'
  if (!observation.eligible) return 'Live Arena eligibility is unconfirmed'
  if (utcDay(now) !== dayKey) return 'Awaiting post-reset usage'
  if (!observation.windowOpen || !(windowClosesAtMs > now)) return 'Live Arena window is closed or unknown'
  if (observation.tokenCost !== 1) return 'One held token is the only permitted cost'
  return observation.usage ? null : 'Game-day usage is unknown'
}

function requestSearch({ observation, policy, now }: Omit<MatchFacts, 'journey'>): LiveArenaReply {
  const refusal = lobbyPrecondition({ observation, policy, now })
  if (refusal) return hold(refusal, null)
  const { accountId, dayKey, phase, observedAtMs, revision, tokens, liveBinding } = observation
  if (tokens === 0) return hold('No confirmed Live Arena token', null)
  const journey: LiveArenaJourney = {
    accountId,
    dayKey,
    matchId: null,
    phase,
    startedAtMs: now,
    startTokens: tokens,
    observedAtMs,
    revision,
    pending: null,
    turns: [],
    outcome: null,
    selfPickCount: 0,
    opponentPickCount: 0,
    ...(liveBinding && { liveBinding }),
  }
  const requestId = JSON.stringify([accountId, dayKey, revision, now])
  return submit(journey, { kind: 'find-opponent', requestId }, now)
}

type OpenMatch = MatchFacts & { journey: LiveArenaJourney }

/** Records what the sample shows of the match, and answers it. */
function follow({ observation, policy, journey, now }: OpenMatch): LiveArenaReply {
  const { phase, revision, observedAtMs, liveBinding } = observation
  if (PHASES.indexOf(phase) < PHASES.indexOf(journey.phase)) return hold('Live Arena phase regressed', journey)
  const seen = { ...journey, phase, revision, observedAtMs, ...(liveBinding && { liveBinding }) }
  if (journey.matchId !== null) return play({ observation, policy, journey, now }, seen)

  const { matchId, matchmakingRequestId } = observation
  if (matchId === null)
    return isExpired(journey, observation)
      ? hold('Matchmaking timed out without a correlated match', journey)
      : wait('Awaiting an assigned match', seen)
  // A match in front does not say which search led to it.
  if (matchmakingRequestId !== journey.pending?.requestId) return hold('No correlated match identity', journey)
  return play({ observation, policy, journey, now }, { ...seen, matchId, pending: null })
}

/** `seen` is the journey with the sample in it; where the sample cannot be trusted, the journey stays as it was. */
function play({ observation, policy, journey, now }: OpenMatch, seen: LiveArenaJourney): LiveArenaReply {
  if (observation.phase === 'result') {
    const { outcome } = observation
    return spentOneToken(observation, journey)
      ? { kind: 'settled', reason: 'Observed match result', journey: { ...seen, outcome, pending: null }, outcome }
      : hold(UNPAID, seen)
  }
  if (isExpired(journey, observation)) return hold('Journey timed out awaiting result', seen)
  if (observation.phase === 'battle') return fight(observation.autoEnabled, { policy, now }, seen)
  if (observation.phase === 'lobby' || observation.phase === 'matchmaking') return wait('Awaiting the draft', seen)
  return draft({ observation, policy, journey, now }, observation, seen)
}

const UNPAID = 'Awaiting a confirmed one-token debit'

/** A day later the count may have changed for other reasons, unless the same game process still counts. */
function spentOneToken({ dayKey, client, tokens }: LiveArenaObservation, journey: LiveArenaJourney): boolean {
  const isSameCount = dayKey === journey.dayKey || journey.liveBinding?.startedUtc === client?.startedUtc
  return isSameCount && journey.startTokens - tokens === 1
}

function fight(
  autoEnabled: boolean | null,
  { policy, now }: Pick<MatchFacts, 'policy' | 'now'>,
  seen: LiveArenaJourney,
): LiveArenaReply {
  const settled = { ...seen, pending: null }
  if (autoEnabled) return wait('Battle Auto is on', settled)
  if (seen.pending?.kind === 'enable-auto') return wait('Awaiting Battle Auto readback', seen)
  if (autoEnabled === null) return wait('Battle Auto state is unknown', settled)
  if (!policy.enabled) return hold(DISABLED, settled)
  if (seen.autoRequested) return wait('Battle Auto already requested for this match', settled)
  return submit({ ...settled, autoRequested: true }, { kind: 'enable-auto' }, now)
}

const DISABLED = 'Live Arena disabled'

function draft({ policy, journey, now }: OpenMatch, observation: Draft, seen: LiveArenaJourney): LiveArenaReply {
  const { phase, selfPicks, opponentPicks, turn, turnId } = observation
  if (!validTeamSelections(observation)) return hold('Incomplete or conflicting draft selections', journey)
  if (selfPicks.length < journey.selfPickCount || opponentPicks.length < journey.opponentPickCount)
    return hold('Draft pick counts regressed', journey)
  const counted = { ...seen, selfPickCount: selfPicks.length, opponentPickCount: opponentPicks.length }
  const readback = seen.pending && draftReadback(observation, seen.pending)
  if (seen.pending && !readback) return wait('Awaiting authoritative selection readback', counted)
  const answered = readback ? { ...counted, pending: null, readback } : counted
  if (!policy.enabled) return hold(DISABLED, answered)

  const isDone = (phase === 'ban' && observation.selfBan) || (phase === 'leader' && observation.selfLeader)
  if (turn === 'opponent' || isDone) return wait('Awaiting opponent', answered)
  if (turn === 'both' && phase === 'pick') return hold('Unknown draft turn owner', journey)
  if (!(observation.deadlineMs > now)) return hold('Draft turn is expired or unknown', journey)
  if (journey.turns.includes(turnKey(phase, turnId))) return wait('Turn already submitted', answered)
  if (!isPossible(observation)) return hold('Invalid legal candidates or selection count', journey)
  const heroes = selectHeroes(observation, policy)
  if (!heroes) return hold('Champion power is unknown for a legal fallback', journey)
  if (heroes.length !== observation.requiredCount)
    return hold('Insufficient legal candidates for the whole turn', journey)
  const previousPicks = phase === 'pick' ? selfPicks.map(hero => hero.instanceId) : []
  return submit(answered, { kind: phase, turnId, instanceIds: heroes, previousPicks }, now)
}

function isPossible({ phase, requiredCount, selfPicks }: DraftFacts): boolean {
  if (requiredCount === null) return false
  return phase === 'pick' ? selfPicks.length + requiredCount <= TEAM_SIZE : requiredCount === 1
}

/** What the game shows as chosen in the turn; null until it shows all, or has gone on without it. */
function draftReadback({ phase, selfPicks, selfBan, selfLeader }: DraftFacts, pending: PendingAction) {
  const { kind, instanceIds: expected, previousPicks } = pending
  const chosen = {
    pick: selfPicks.map(hero => hero.instanceId).filter(id => !previousPicks.includes(id)),
    ban: [selfBan],
    leader: [selfLeader],
  }
  const observed = chosen[kind as DraftFacts['phase']].filter(id => id !== null)
  if (observed.length < expected.length && phase === kind) return null
  const status = expected.every(id => observed.includes(id)) ? 'matched' : 'superseded'
  return { kind, expected, observed, status }
}

type Step = Pick<PendingAction, 'kind'> & Partial<PendingAction>

function submit(journey: LiveArenaJourney, step: Step, now: number): LiveArenaReply {
  const { accountId, matchId, revision, turns } = journey
  const action = {
    accountId,
    matchId,
    revision,
    turnId: null,
    instanceIds: [],
    previousPicks: [],
    issuedAtMs: now,
    ...step,
  }
  const answered = action.turnId === null ? turns : [...turns, turnKey(action.kind, action.turnId)]
  return { kind: 'action', reason: step.kind, journey: { ...journey, pending: action, turns: answered }, action }
}

export function turnKey(kind: string, turnId: string | null): string {
  return JSON.stringify([kind, turnId])
}

function isExpired({ startedAtMs }: LiveArenaJourney, { ageOf }: LiveArenaObservation): boolean {
  return ageOf(startedAtMs) >= JOURNEY_MS
}

function hold(reason: string, journey: LiveArenaJourney | null): LiveArenaReply {
  return { kind: 'hold', reason, journey }
}

function wait(reason: string, journey: LiveArenaJourney): LiveArenaReply {
  return { kind: 'wait', reason, journey }
}
