import { ticksAt } from '../../shared/tick-counts.ts'

/** The engine's time, kept in its decimal digits. */
export type TickCount = string

export function tickCountAt(instant: number): TickCount {
  return String(ticksAt(instant))
}

/** Reads JSON with its tick counts as text. A quote within a string is escaped, so only members can match. */
export function parseWithTickCounts(json: string): unknown {
  return JSON.parse(json.replace(/("\w+":\s*)(\d{18})(?=\s*[,}])/g, '$1"$2"'))
}
