import type { OperationRecord } from '../../app/core/runs/operation-record.ts'
import type { ActionRun } from '../../app/shared/action-runs.ts'
import type { RoutineStatus } from '../../app/shared/routine.ts'
import { instantOf, lastMidnight, MINUTE_MS } from '../../app/shared/time.ts'
import { TURN } from '../../simulator/game/live-arena.ts'
import type { AccountRecord } from '../../simulator/test-game.ts'
import type { BookEntry } from './books.ts'
import { breaksReserve } from './limits.ts'
import { type Offer, offers } from './offers.ts'
import type { Player } from './players.ts'
import type { Settings } from './settings.ts'

/** So long an account may stand still between two commands: the game has to be read anew. */
const BREATH_MS = 15_000
/** Whatever came up so shortly before midnight may be left. */
const LATE_MS = 10 * MINUTE_MS

/** A day of the game, as far as an account was played in it. */
export interface GameDay {
  from: number
  until: number
  /** The game's own books at both ends. */
  first: AccountRecord
  last: AccountRecord
  /** What was still possible then, and had been for a while. */
  leftOver: Offer[]
  /** What the account's routine said last. */
  routine: RoutineStatus | null
}

/** What became of one account in the course of the day. */
export interface PlayedAccount {
  player: Player
  pid: number
  accountId: number
  days: GameDay[]
  /** By their ids, only what is asked of them in the end. */
  runs: Map<string, Pick<ActionRun, 'status' | 'finishedAt' | 'provablyUnsubmitted'>>
  /** What may have changed the game at the end, or not. */
  openOperations: OperationRecord[]
  /** Since when it could have had more of something. */
  possibleSince: Map<Offer, number>
  /** Minutes at which it did nothing, and what it could have done. */
  idle: { at: number; offers: Offer[] }[]
  /** When something was taken that was to be left. */
  overdrafts: number[]
  settings: Settings
  /** At the end; null when its game was closed then. */
  settingsAfter: Settings | null
  /** As it was last heard. */
  routine: RoutineStatus | null
  books: BookEntry[]
}

export function beginDay(account: AccountRecord): GameDay {
  const now = Date.now()
  return { from: now, until: now, first: account, last: account, leftOver: [], routine: null }
}

/** Writes down how the account stands in the game's books, and whether it does something about what it finds there. */
export function follow(played: PlayedAccount, account: AccountRecord, isExcused: boolean): void {
  const { days, settings, possibleSince, idle, overdrafts, routine } = played
  const now = Date.now()
  if (breaksReserve(settings, days.at(-1)?.last ?? account, account)) overdrafts.push(now)
  if (lastMidnight(days.at(-1)?.from ?? 0) !== lastMidnight(now)) days.push(beginDay(account))
  const day = days.at(-1) as GameDay
  const moment = { now, account, morning: day.first, settings }
  for (const offer of offers)
    if (!offer.isPossible(moment)) possibleSince.delete(offer)
    else if (!possibleSince.has(offer)) possibleSince.set(offer, now)
  const leftOver = [...possibleSince].filter(([, since]) => now - since > LATE_MS).map(([offer]) => offer)
  Object.assign(day, { last: account, until: now, leftOver, routine })

  const isIdle = possibleSince.size > 0 && now - Math.max(...endsOf(played, account, now)) > BREATH_MS
  if (isIdle && !isExcused) idle.push({ at: now, offers: [...possibleSince.keys()] })
}

/** When its commands ended, and the battles that went on without one; now for what goes on. */
function endsOf({ runs }: PlayedAccount, { background, liveArena: { match } }: AccountRecord, now: number): number[] {
  return [
    ...[...runs.values()].map(({ status, finishedAt }) => (status === 'running' ? now : instantOf(finishedAt))),
    ...(background ? [background.hasEnded ? background.startedAt + background.fought * background.battleMs : now] : []),
    ...(match ? [match.phase === 'result' ? match.actsAt - TURN : now] : []),
  ]
}
