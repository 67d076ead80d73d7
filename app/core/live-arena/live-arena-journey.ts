import { draftHistory, rankedQuests } from '../../shared/live-arena-history.ts'
import {
  anything,
  boolean,
  having,
  type Infer,
  integerIn,
  list,
  nullable,
  oneOf,
  optional,
  string,
  textOf,
  where,
} from '../../shared/shape.ts'

const count = integerIn(0)
const picks = integerIn(0, 5)
const filled = where(textOf(1, Number.POSITIVE_INFINITY), 'filled text', text => text.trim() !== '')

export const PHASES = ['lobby', 'matchmaking', 'pick', 'ban', 'leader', 'battle', 'result'] as const

/** What ties a match to one game process and to the search that led to it. */
const liveBinding = having({
  startedUtc: optional(string),
  /** The match that the game still named in the lobby; it is never the new one. */
  previousAssignment: optional(nullable(string)),
  startBattles: optional(nullable(count)),
  startVictories: optional(nullable(count)),
  /** The quests that the match can move on. */
  advancedQuests: optional(rankedQuests),
  queueRevision: optional(nullable(count)),
  queueAssignment: optional(nullable(string)),
  setupId: optional(nullable(string)),
})

/** The step whose effect is still to be seen. */
const pendingAction = having({
  kind: oneOf('find-opponent', 'pick', 'ban', 'leader', 'enable-auto'),
  accountId: integerIn(1),
  matchId: nullable(string),
  revision: count,
  turnId: nullable(string),
  instanceIds: list(count),
  requestId: optional(string),
  /** The picks before a pick. */
  previousPicks: list(count),
  /** When the step was decided. */
  issuedAtMs: optional(count),
})

/** One ranked match, from the request for an opponent to its result. */
export const liveArenaJourney = where(
  having({
    accountId: integerIn(1),
    /** The day of the search. */
    dayKey: string,
    /** Null until the game has assigned a match. */
    matchId: nullable(filled),
    phase: oneOf(...PHASES),
    startedAtMs: count,
    startTokens: integerIn(1),
    observedAtMs: count,
    revision: count,
    pending: nullable(pendingAction),
    /** The draft turns that were answered; none is answered twice. */
    turns: list(string),
    outcome: oneOf(null, 'win', 'loss'),
    selfPickCount: picks,
    opponentPickCount: picks,
    autoRequested: optional(boolean),
    readback: optional(anything),
    liveBinding: optional(liveBinding),
    draftHistory: optional(draftHistory),
    /** Its result was dismissed. */
    finishReserved: optional(boolean),
    finishReservedAtMs: optional(count),
  }),
  'a consistent match',
  ({ accountId, matchId, phase, pending, autoRequested }) => {
    const searches = pending?.kind === 'find-opponent'
    if (matchId === null ? !searches || !pending.requestId?.trim() : searches) return false
    if (pending?.kind === 'enable-auto' && !(autoRequested && ['battle', 'result'].includes(phase))) return false
    return !pending || (pending.accountId === accountId && pending.matchId === matchId)
  },
)

export type LiveBinding = Infer<typeof liveBinding>
export type PendingAction = Infer<typeof pendingAction>
export type LiveArenaJourney = Infer<typeof liveArenaJourney>
