import { formatCount } from '../words/figures.ts'

export interface Bounds {
  min: number
  max: number
}

/** The whole number that a text stands for, or null: no signs, no fractions, no exponents, nothing out of bounds. */
export function wholeNumber(text: string, { min, max }: Bounds): number | null {
  if (!/^-?\d+$/.test(text)) return null
  const number = Number(text)
  return number >= min && number <= max ? number : null
}

/** The next round value in a direction. Steps land on multiples, not on 1, 1001, 2001. */
export function stepped(value: number, step: number, { min, max }: Bounds): number {
  const size = Math.abs(step)
  const next = step > 0 ? (Math.floor(value / size) + 1) * size : (Math.ceil(value / size) - 1) * size
  return Math.min(max, Math.max(min, next))
}

export function boundsSentence({ min, max }: Bounds): string {
  return `Enter a whole number from ${formatCount(min)} to ${formatCount(max)}.`
}
