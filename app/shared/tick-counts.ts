const TICKS_PER_MS = 10_000n

/** The game counts time in steps of 100 ns since the year 1: more of them than a number holds exactly. */
export const TICKS_AT_EPOCH = 621_355_968_000_000_000n

export function ticksAt(instant: number): bigint {
  return BigInt(instant) * TICKS_PER_MS + TICKS_AT_EPOCH
}

export function instantAt(ticks: bigint): number {
  return Number((ticks - TICKS_AT_EPOCH) / TICKS_PER_MS)
}
