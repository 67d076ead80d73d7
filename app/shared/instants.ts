import { utcKey } from './snapshot/utc.ts'

/** The instant of a UTC stamp with up to seven fraction digits; those beyond the third are dropped. Null for other text. */
export function parseUtcIso(value: unknown): { ms: number; text: string } | null {
  if (typeof value !== 'string' || utcKey(value) === null) return null
  const text = `${value.slice(0, 19)}.${value.slice(20, -1).padEnd(3, '0').slice(0, 3)}Z`
  return { ms: Date.parse(text), text }
}

/** Any instant as a UTC stamp with exactly three fraction digits: numbers are milliseconds. Null when it names none. */
export function toIso(value: unknown): string | null {
  const stamp = parseUtcIso(value)
  if (stamp) return stamp.text
  const date = new Date(typeof value === 'number' || (typeof value === 'string' && value) ? value : Number.NaN)
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}

/** The engine's arena history writes "+00:00" in place of "Z". */
export function arenaUtc(value: unknown): { ms: number; text: string } | null {
  return parseUtcIso(typeof value === 'string' ? value.replace(/\+00:00$/, 'Z') : value)
}

/** How far a sample's clock may be ahead of this machine's. */
export const CLOCK_TOLERANCE_MS = 5000
/** A sample may be so old to back an action. */
export const ACTION_FRESHNESS_MS = 60_000

/** Whether an instant lies at most `limit` ms in the past, and hardly in the future; both ends included. */
export function isFreshTime(time: number, now: number, limit: number): boolean {
  return time <= now + CLOCK_TOLERANCE_MS && time >= now - limit
}
