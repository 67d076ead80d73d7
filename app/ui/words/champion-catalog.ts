import type { ChampionCatalog, ChampionNameTable } from '../../shared/champions.ts'
import { loadChampionNames, loadedFallbackChampionNames } from './champion-names.ts'

type Reader = () => Promise<ChampionCatalog | null>

export interface ChampionCatalogState {
  /** Absent until the core has answered, null when it has no catalogue; so are the other two tables. */
  names?: ChampionNameTable | null
  rarity?: ChampionCatalog['rarity'] | null
  auras?: ChampionCatalog['auras'] | null
  /** The names that ship with the window, once they are loaded. */
  fallbackNames: ChampionNameTable | null
  raw: ChampionCatalog | null
  /** The core has answered, or failed to. */
  settled: boolean
}

const entries = new WeakMap<Reader, ChampionCatalogEntry>()

/** The one entry of a reader, which is the bridge's `getChampionNames`: the core is asked once for the whole window. */
export function loadChampionCatalog(reader: Reader): ChampionCatalogEntry {
  const entry = entries.get(reader) ?? new ChampionCatalogEntry(reader)
  entries.set(reader, entry)
  return entry
}

/** The settled catalogue. With `refreshIfNull`, the core is asked again when its last answer was empty. */
export function fetchChampionCatalog(reader: Reader, { refreshIfNull = false } = {}): Promise<ChampionCatalogState> {
  const entry = loadChampionCatalog(reader)
  return refreshIfNull ? entry.refreshIfNull() : entry.promise
}

export class ChampionCatalogEntry {
  /** A new object with each change. */
  snapshot: ChampionCatalogState = { fallbackNames: loadedFallbackChampionNames(), raw: null, settled: false }
  promise: Promise<ChampionCatalogState>

  readonly #reader: Reader
  readonly #listeners = new Set<() => void>()
  #asking = false

  constructor(reader: Reader) {
    this.#reader = reader
    this.promise = this.#ask()
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  refreshIfNull(): Promise<ChampionCatalogState> {
    if (!this.#asking && !this.snapshot.raw) this.promise = this.#ask()
    return this.promise
  }

  async #ask(): Promise<ChampionCatalogState> {
    this.#asking = true
    const catalog = await Promise.resolve()
      .then(this.#reader)
      .catch(() => null)
    this.#asking = false
    if (catalog || !this.snapshot.settled) this.#publish(catalog)
    if (!catalog && !this.snapshot.fallbackNames) {
      // Without either table the champions are shown by their type ids.
      await loadChampionNames().then(
        () => this.#publish(this.snapshot.raw),
        () => {},
      )
    }
    return this.snapshot
  }

  #publish(raw: ChampionCatalog | null): void {
    this.snapshot = {
      names: raw?.names ?? null,
      rarity: raw?.rarity ?? null,
      auras: raw?.auras ?? null,
      fallbackNames: loadedFallbackChampionNames(),
      raw,
      settled: true,
    }
    for (const listener of this.#listeners) listener()
  }
}
