export const HOUR_MS = 3_600_000
export const DAY_MS = 24 * HOUR_MS

export function lastMidnight(now: number): number {
  return Math.floor(now / DAY_MS) * DAY_MS
}

export function nextMidnight(now: number): number {
  return lastMidnight(now) + DAY_MS
}

export function stamp(instant: number): string {
  return new Date(instant).toISOString()
}
