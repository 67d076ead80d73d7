import { createHash } from 'node:crypto'
import {
  fits,
  having,
  INT32_MAX,
  type Infer,
  integerIn,
  isRecord,
  list,
  nullable,
  oneOf,
  optional,
  rule,
  string,
  where,
} from '../../shared/shape.ts'
import { isCalendarDay } from '../../shared/time.ts'
import { type LiveArenaJourney, liveArenaJourney } from './live-arena-journey.ts'
import { type LobbyCheckpoint, validLobbyCheckpoint } from './live-arena-lobby.ts'
import type { DayUsage } from './live-arena-observation.ts'
import { inboxLedger } from './live-arena-refills.ts'
import { isOfDay, type MatchResult, matchResult, resultOf } from './match-results.ts'

const count = integerIn(0)
const day = where(string, 'a day', isCalendarDay)

export const MAX_RESERVATIONS = 512

/** A lobby reward that was asked for, so that it is not asked for again. */
const rewardReservation = having({
  dayKey: day,
  /** Start of the game process. */
  startedUtc: string,
  kind: oneOf('daily', 'regular', 'daily-win', 'milestone', 'seasonal-milestone', 'repeatable'),
  id: integerIn(0, INT32_MAX),
  observedAtMs: count,
  /** When the lobby no longer offered it. */
  confirmedAtMs: optional(count),
})

/** The ranked matches of one UTC day, and what was done in its lobby. */
export interface DayLedger extends DayUsage {
  /** Those that were settled, oldest first. */
  matches: string[]
  results?: Record<string, MatchResult>
  lobby?: LobbyCheckpoint
}

export const emptyDay: DayLedger = { fights: 0, losses: 0, tokens: 0, matches: [] }

const outline = having({
  version: oneOf(1),
  accountId: count,
  days: rule<Record<string, DayLedger>>('days', isRecord),
  journey: nullable(having({ accountId: count, dayKey: day })),
  rewards: optional(list(rewardReservation, { max: MAX_RESERVATIONS })),
  inbox: optional(inboxLedger),
  /** When the last match was given up without a result; 0 before there was any. */
  releasedQueueAtMs: optional(count),
})

export type RewardReservation = Infer<typeof rewardReservation>

/** All that is known of an account's ranked matches. */
export interface LiveArenaRecord extends Omit<Infer<typeof outline>, 'journey'> {
  /** The last match, settled or not. */
  journey: LiveArenaJourney | null
}

export function emptyRecord(accountId: number): LiveArenaRecord {
  return { version: 1, accountId, days: {}, journey: null, releasedQueueAtMs: 0 }
}

export function withDay(record: LiveArenaRecord, day: string, ledger: DayLedger): LiveArenaRecord {
  return { ...record, days: { ...record.days, [day]: ledger } }
}

export function isSettled({ days }: LiveArenaRecord, matchId: string): boolean {
  return Object.values(days).some(ledger => ledger.matches.includes(matchId))
}

/** How many of the last matches can be asked for. */
export const MAX_HISTORY = 50

/** Without the days before the last matches: a record that only grew would one day be too large to be saved. */
export function withoutOldDays(record: LiveArenaRecord): LiveArenaRecord {
  let newer = 0
  const days: Record<string, DayLedger> = {}
  for (const name of Object.keys(record.days).sort().reverse()) {
    // Other days are newer for good when the clock was once ahead.
    if (newer < MAX_HISTORY || name === record.journey?.dayKey) days[name] = record.days[name] as DayLedger
    newer += record.days[name]?.matches.length ?? 0
  }
  const inbox = record.inbox?.filter(row => days[row.resetId] && (!row.completedResetId || days[row.completedResetId]))
  return { ...record, days, ...(inbox && { inbox }) }
}

/** The record with its checksum, in the one form whose digest counts. */
export function sealed(record: LiveArenaRecord): string {
  return JSON.stringify({ record, checksum: digestOf(record) })
}

function digestOf(record: unknown): string {
  return createHash('sha256').update(JSON.stringify(record)).digest('hex')
}

/** The record of the account, or an error that says what is wrong with it. Nothing damaged is ever repaired. */
export function checkedRecord(content: unknown, accountId: number): LiveArenaRecord {
  if (content === null) throw new Error('Empty session record')
  const { record, checksum } = isRecord(content) ? content : {}
  if (!fits(outline, record) || checksum !== digestOf(record) || !isCoherent(record, accountId))
    throw new Error('Invalid account record')
  const settled = new Set<string>()
  for (const [name, ledger] of Object.entries(record.days)) checkDay(name, ledger, settled)
  const { journey } = record
  if (!journey) {
    const says = record.rewards || record.inbox?.length || record.releasedQueueAtMs !== undefined
    if (says || Object.values(record.days).some(ledger => ledger.lobby)) return { ...record, journey }
    throw new Error('Missing journey or lobby checkpoint')
  }
  if (!fits(liveArenaJourney, journey)) throw new Error('Invalid journey')
  const ledger = record.days[journey.dayKey] as DayLedger
  if (!isSettledOnce(journey, ledger, settled)) throw new Error('Inconsistent settlement')
  return withMissingResult({ ...record, journey }, journey, ledger)
}

/** Whatever names a day names one of the record. */
function isCoherent({ accountId, days, journey, inbox = [] }: Infer<typeof outline>, owner: number): boolean {
  const isKnown = (name: string | undefined) => name !== undefined && Object.hasOwn(days, name)
  return (
    accountId === owner &&
    (!journey || (journey.accountId === owner && isKnown(journey.dayKey))) &&
    inbox.every(row => isKnown(row.resetId) && (row.status === 'pending' || isKnown(row.completedResetId)))
  )
}

const dayLedger = having({
  fights: count,
  losses: count,
  tokens: count,
  matches: list<unknown>(rule('a match', () => true)),
})

function checkDay(name: string, ledger: unknown, settled: Set<string>): void {
  const { lobby, results } = isRecord(ledger) ? ledger : {}
  const isLedger =
    isCalendarDay(name) &&
    fits(dayLedger, ledger) &&
    ledger.losses <= ledger.fights &&
    ledger.matches.length <= Math.min(ledger.fights, ledger.tokens) &&
    (lobby === undefined || validLobbyCheckpoint(lobby, name))
  if (!isLedger) throw new Error('Invalid daily ledger')
  if (results !== undefined && !areResults(results, ledger.matches, name))
    throw new Error('Invalid recorded Live Arena result')
  for (const match of ledger.matches) {
    if (typeof match !== 'string' || match.trim() === '' || settled.has(match)) throw new Error('Invalid settled match')
    settled.add(match)
  }
}

function areResults(results: unknown, matches: unknown[], name: string): boolean {
  return (
    isRecord(results) &&
    Object.entries(results).every(
      ([match, result]) =>
        matches.includes(match) &&
        fits(matchResult, result) &&
        (!result.questReadback || isOfDay(result.questReadback, name)),
    )
  )
}

/** A match is settled exactly when its day lists it, and then it is over. */
function isSettledOnce(
  { outcome, matchId, phase, pending }: LiveArenaJourney,
  ledger: DayLedger,
  settled: Set<string>,
) {
  if (!outcome) return matchId === null || !settled.has(matchId)
  return phase === 'result' && !pending && matchId !== null && ledger.matches.includes(matchId)
}

/** Earlier versions kept no results; the last match still tells its own. */
function withMissingResult(record: LiveArenaRecord, journey: LiveArenaJourney, ledger: DayLedger): LiveArenaRecord {
  const { matchId, outcome, dayKey } = journey
  if (!outcome || matchId === null || ledger.results?.[matchId]) return record
  const results = { ...ledger.results, [matchId]: resultOf(journey) }
  return withDay(record, dayKey, { ...ledger, results })
}
