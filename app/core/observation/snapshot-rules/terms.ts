import type { Shape } from '../../../shared/shape.ts'
import { instantOf } from '../../../shared/time.ts'

/** False for a value that was not read, too. */
export function within(value: number | null, min: number, max = Number.MAX_SAFE_INTEGER): boolean {
  return value !== null && value >= min && value <= max
}

export function isDate(text: string | null): boolean {
  return text !== null && !Number.isNaN(instantOf(text))
}

export function isDateOrNull(text: string | null): boolean {
  return text === null || isDate(text)
}

export function isBlank(text: string | null): boolean {
  return text === null || text.trim() === ''
}

/** Whether the members that have a rule keep it; the others are free. */
export function keeps<T extends object>(value: T, rules: { [K in keyof T]?: Shape<unknown> }): boolean {
  for (const name in rules) if (rules[name]?.fault(value[name])) return false
  return true
}
