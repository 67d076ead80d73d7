export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

const TICKS_AT_1970 = 621_355_968_000_000_000n

export function stamp(time: number): string {
  return new Date(time).toISOString()
}

/** The game's own unit of time: 100 ns since the year 1. */
export function ticks(time: number): bigint {
  return BigInt(time) * 10_000n + TICKS_AT_1970
}
