/** Days as the game counts them, from one UTC midnight to the next. */
export const DAY_MS = 86_400_000

export function lastMidnight(instant: number): number {
  return Math.floor(instant / DAY_MS) * DAY_MS
}

export function nextMidnight(instant: number): number {
  return lastMidnight(instant) + DAY_MS
}

/** The date of an instant, such as "2026-11-13". */
export function utcDay(instant: number): string {
  return new Date(instant).toISOString().slice(0, 10)
}
