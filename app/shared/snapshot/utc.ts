import { rule } from '../shape.ts'

const dayForm = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])$/
const timeForm = /^T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{1,7})?Z$/

/**
 * The comparison key of a stamp such as "2026-11-13T12:00:00.5Z", or null for any other text.
 * Keys order as texts the way their stamps order in time, to 100 ns.
 */
export function utcKey(text: string): string | null {
  if (!isCalendarDay(text.slice(0, 10)) || !timeForm.test(text.slice(10))) return null
  return text.slice(0, 19) + text.slice(20, -1).padEnd(7, '0')
}

export const utcStamp = rule<string>('a UTC stamp', value => typeof value === 'string' && utcKey(value) !== null)

/** The instant of an ISO-8601 text in milliseconds; NaN when it names none. */
export function instantOf(text: string): number {
  return isCalendarDay(text.slice(0, 10)) ? Date.parse(text) : Number.NaN
}

/** Whether a text such as "2026-11-13" names a day of the calendar. */
export function isCalendarDay(text: string): boolean {
  if (!dayForm.test(text)) return false
  const day = Number(text.slice(8))
  // Only the last days can be too many for their month; `Date` then rolls over into the next one.
  return day <= 28 || new Date(`${text}T00:00:00Z`).getUTCDate() === day
}
