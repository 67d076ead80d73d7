export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

const TICKS_AT_1970 = 621_355_968_000_000_000n

export function stamp(time: number): string {
  return new Date(time).toISOString()
}

/** The UTC date, such as "2026-11-24". */
export function dateOf(time: number): string {
  return stamp(time).slice(0, 10)
}

export function midnightBefore(time: number): number {
  return Math.floor(time / DAY) * DAY
}

export function midnightAfter(time: number): number {
  return midnightBefore(time) + DAY
}

/** The game's own unit of time: 100 ns since the year 1. */
export function ticks(time: number): bigint {
  return BigInt(time) * 10_000n + TICKS_AT_1970
}
