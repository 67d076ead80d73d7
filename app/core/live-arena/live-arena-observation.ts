import type { DraftHistory, MatchOutcome } from '../../shared/live-arena-history.ts'
import type { ArenaInbox } from '../../shared/snapshot/snapshot.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { DraftFacts } from './draft-selection.ts'
import type { LiveBinding } from './live-arena-journey.ts'
import type { RankedQuestRow } from './live-arena-quests.ts'

/** A sample may be this old to decide a step. */
export const FRESH_MS = 5000
/** After so long, what should have shown itself will not come any more. */
export const PATIENCE_MS = MINUTE_MS

/** Ranked matches of one day. */
export interface DayUsage {
  fights: number
  losses: number
  tokens: number
}

/** What one sample says of an account and its Live Arena, whatever is in front. */
export interface ArenaSample {
  accountId: number
  /** Another one is another sample, and always a later one, though the clock may have been set back since the last. */
  observedAtMs: number
  /** The UTC day of the sample. */
  dayKey: string
  /** Grows whenever the game moves the match on; 0 in the lobby. */
  revision: number
  tokens: number
  /** The match that the game found last. */
  assignedMatchId: string | null
  /** The game process; none in a rehearsal. */
  client: { pid: number; startedUtc: string } | null
  /** Ranked matches are on offer. */
  eligible: boolean
  windowOpen: boolean
  /** NaN when unknown. */
  windowClosesAtMs: number
  /** Tokens for one search. */
  tokenCost: number | null
  usage: DayUsage | null
  /** The invitation that covers the search; `id` names the search. */
  winStreakPopup: { id: string; dontShowAgain: boolean } | null
  /** Five tokens, earned by five fights. */
  dailyRefill: 'available' | 'claimed' | 'locked'
  inboxRefills: ArenaInbox
  /** Only a rehearsal knows them; the engine reads the shop by itself. */
  shop: { gems: number; offerId: string; resetId: string; purchases: number; priceGems: number } | null
}

export interface ArenaFacts extends ArenaSample {
  /** How long ago a moment was that the account's record notes, on the account's own time. */
  ageOf(moment: number): number
}

/** Where the game is. Its phases only ever follow each other in this order. */
export type PhaseFacts =
  | { phase: 'lobby'; matchId: null }
  | { phase: 'matchmaking'; matchId: string | null }
  | (DraftFacts & { matchId: string | null })
  | { phase: 'battle'; matchId: string | null; autoEnabled: boolean | null }
  | { phase: 'result'; matchId: string; outcome: MatchOutcome; quests: RankedQuestRow[] }

/** One sample of one account, as the rules of a match read it. */
export type LiveArenaObservation = ArenaFacts &
  PhaseFacts & {
    liveBinding?: LiveBinding
    /** The search that provably led to the match in front. */
    matchmakingRequestId?: string
    draftHistory?: DraftHistory
  }
