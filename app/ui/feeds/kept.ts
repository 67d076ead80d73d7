import { fits, type Shape } from '../../shared/shape.ts'

/** Stands for NaN, which an emptied number field has and JSON has not. No name and no text begins like this. */
const NO_NUMBER = '\0NaN'

/** What the page before this one has kept. Null where there is nothing that fits. */
export function readKept<Value>(key: string, shape: Shape<Value>): Value | null {
  try {
    // Reaching for the storage can fail already.
    const kept: unknown = JSON.parse(localStorage.getItem(key) ?? 'null', (_, part) =>
      part === NO_NUMBER ? Number.NaN : part,
    )
    return fits(shape, kept) ? kept : null
  } catch {
    return null
  }
}

/** Keeps a value for the next page, or with null nothing. What can't be kept ends with this page. */
export function keep(key: string, value: unknown): void {
  try {
    if (value === null) localStorage.removeItem(key)
    else
      localStorage.setItem(
        key,
        JSON.stringify(value, (_, part) => (Number.isNaN(part) ? NO_NUMBER : part)),
      )
  } catch (failure) {
    console.warn('The next page of the window starts without what this one would keep.', failure)
  }
}
