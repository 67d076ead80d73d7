import { rule } from './shape.ts'

export const MINUTE_MS = 60_000

export const HOUR_MS = 60 * MINUTE_MS

/** Days as the game counts them, from one UTC midnight to the next. */
export const DAY_MS = 24 * HOUR_MS

/** A time of the game's day stands only for that day: none ends more than this after it was read. */
export const DAY_IDENTITY_MAX_MS = DAY_MS + HOUR_MS

/** How fresh a read must be before a request may act on its account. */
export const DAILY_POLICY_FRESH_MS = 30_000

/** How fresh a read must be before a command may rely on it; a whole minute still counts. */
export const ACTION_FRESH_MS = 60_001

/** The game's and this machine's clocks may disagree by this much. */
export const CLOCK_TOLERANCE_MS = 5_000

const dayForm = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])$/
const timeForm = /^T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{1,7})?Z$/

/** The instant of an ISO-8601 text in milliseconds; NaN, with which no comparison holds, when it names none. */
export function instantOf(text: string | null | undefined): number {
  return text && isCalendarDay(text.slice(0, 10)) ? Date.parse(text) : Number.NaN
}

/** Whether an ISO time is recent enough to act on. */
export function isFreshTime(time: string | null, now: number, limit = DAILY_POLICY_FRESH_MS): boolean {
  const age = now - instantOf(time)
  return age >= -CLOCK_TOLERANCE_MS && age < limit
}

/**
 * How long ago something was when a read was taken that is still fresh. What seems to come long after the read was before
 * the clock was set back, and so long ago.
 */
export function ageAt(read: string, time: string | null | undefined): number {
  const age = instantOf(read) - instantOf(time)
  return age < -ACTION_FRESH_MS ? Number.POSITIVE_INFINITY : age
}

export function lastMidnight(instant: number): number {
  return Math.floor(instant / DAY_MS) * DAY_MS
}

export function nextMidnight(instant: number): number {
  return lastMidnight(instant) + DAY_MS
}

/** The UTC stamp of an instant, such as "2026-11-13T12:00:00.000Z". */
export function stamp(instant: number): string {
  return new Date(instant).toISOString()
}

/** The date of an instant, such as "2026-11-13". */
export function utcDay(instant: number): string {
  return stamp(instant).slice(0, 10)
}

/** Whether a text such as "2026-11-13" names a day of the calendar. */
export function isCalendarDay(text: string): boolean {
  if (!dayForm.test(text)) return false
  const day = Number(text.slice(8))
  // Only the last days can be too many for their month; `Date` then rolls over into the next one.
  return day <= 28 || new Date(`${text}T00:00:00Z`).getUTCDate() === day
}

/**
 * The comparison key of a stamp such as "2026-11-13T12:00:00.5Z", or null for any other text.
 * Keys order as texts the way their stamps order in time, to 100 ns.
 */
export function utcKey(text: string): string | null {
  if (!isCalendarDay(text.slice(0, 10)) || !timeForm.test(text.slice(10))) return null
  return text.slice(0, 19) + text.slice(20, -1).padEnd(7, '0')
}

export const utcStamp = rule<string>('a UTC stamp', value => typeof value === 'string' && utcKey(value) !== null)

/** The instant of a UTC stamp with up to seven fraction digits; those beyond the third are dropped. Null for other text. */
export function parseUtcIso(value: unknown): { ms: number; text: string } | null {
  if (typeof value !== 'string' || utcKey(value) === null) return null
  const text = `${value.slice(0, 19)}.${value.slice(20, -1).padEnd(3, '0').slice(0, 3)}Z`
  return { ms: Date.parse(text), text }
}

/** Any instant as a UTC stamp with exactly three fraction digits: numbers are milliseconds. Null when it names none. */
export function toIso(value: unknown): string | null {
  const parsed = parseUtcIso(value)
  if (parsed) return parsed.text
  const date = new Date(typeof value === 'number' || (typeof value === 'string' && value) ? value : Number.NaN)
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}

/** The engine's arena history writes "+00:00" in place of "Z". */
export function arenaUtc(value: unknown): { ms: number; text: string } | null {
  return parseUtcIso(typeof value === 'string' ? value.replace(/\+00:00$/, 'Z') : value)
}
