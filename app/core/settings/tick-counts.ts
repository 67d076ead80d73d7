/**
 * The engine's time: steps of 100 ns since the year 1. A number holds no such count exactly, so it stays in its
 * decimal digits.
 */
export type TickCount = string

const TICKS_PER_MS = 10_000n
const TICKS_AT_EPOCH = 621_355_968_000_000_000n

export function tickCountAt(instant: number): TickCount {
  return String(BigInt(instant) * TICKS_PER_MS + TICKS_AT_EPOCH)
}

/** Reads JSON with its tick counts as text. A quote within a string is escaped, so only members can match. */
export function parseWithTickCounts(json: string): unknown {
  return JSON.parse(json.replace(/("\w+":\s*)(\d{18})(?=\s*[,}])/g, '$1"$2"'))
}
