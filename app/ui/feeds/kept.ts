import { fits, type Shape } from '../../shared/shape.ts'

/** What the page before this one has kept. Null where there is nothing that fits. */
export function readKept<Value>(key: string, shape: Shape<Value>): Value | null {
  try {
    // Reaching for the storage can fail already.
    const kept: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
    return fits(shape, kept) ? kept : null
  } catch {
    return null
  }
}

/** Keeps a value for the next page, or with null nothing. What can't be kept ends with this page. */
export function keep(key: string, value: unknown): void {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(value))
  } catch (failure) {
    console.warn('The next page of the window starts without what this one would keep.', failure)
  }
}
