import { statSync } from 'node:fs'

/** Status of a file in one text, only ever compared for equality; null when the file is absent. */
export function statKey(file: string): string | null {
  return statInfo(file)?.key ?? null
}

export function statInfo(file: string): { key: string; size: number } | null {
  try {
    const status = statSync(file, { bigint: true })
    return { key: `${status.mtimeNs}:${status.ctimeNs}:${status.size}:${status.ino}`, size: Number(status.size) }
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT' || code === 'ENOTDIR') return null
    throw error
  }
}

/**
 * Small files kept parsed for as long as their fingerprint stays the same: a question costs one file status.
 * The parsed values are frozen and shared; whoever hands one out of the core makes the copy there.
 */
export class ParsedFiles<T> {
  readonly #maxBytes: number
  readonly #entries = new Map<string, { key: string; value: T }>()

  /** Files above `maxBytes` count as absent. */
  constructor({ maxBytes = Number.POSITIVE_INFINITY } = {}) {
    this.#maxBytes = maxBytes
  }

  /** Null when the file is absent. A file that `load` refuses fails every time until it changes. */
  read(file: string, load: (file: string) => T): T | null {
    const status = statInfo(file)
    const entry = this.#entries.get(file)
    if (status && entry?.key === status.key) return entry.value
    this.#entries.delete(file)
    if (!status || status.size > this.#maxBytes) return null
    const value = deepFreeze(load(file))
    this.#entries.set(file, { key: status.key, value })
    return value
  }

  /** Keeps a value that was just written to the file. */
  remember(file: string, value: T): T {
    const key = statKey(file)
    if (key) this.#entries.set(file, { key, value: deepFreeze(value) })
    return value
  }

  forget(file: string): void {
    this.#entries.delete(file)
  }
}

export function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  for (const member of Object.values(value)) deepFreeze(member)
  return Object.freeze(value)
}
