import { useSyncExternalStore } from 'react'
import type { ChampionCatalog, ChampionNameTable } from '../../shared/champions.ts'
import { loadChampionNames, loadedFallbackChampionNames } from '../words/champion-names.ts'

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

/** A new object with each change. */
let state: ChampionCatalogState = { fallbackNames: null, raw: null, settled: false }
let reading: Promise<ChampionCatalogState> | undefined
let asking = false
const listeners = new Set<() => void>()

/** What the installed game says about its champions. The core is asked once for the whole window. */
export function useChampionCatalog(): ChampionCatalogState {
  return useSyncExternalStore(followChampionCatalog, championCatalog)
}

export function championCatalog(): ChampionCatalogState {
  return state
}

export function followChampionCatalog(listener: () => void): () => void {
  listeners.add(listener)
  void fetchChampionCatalog()
  return () => listeners.delete(listener)
}

/** The settled catalogue. With `refreshIfNull`, the core is asked again when its last answer was empty. */
export function fetchChampionCatalog({ refreshIfNull = false } = {}): Promise<ChampionCatalogState> {
  if (!reading || (refreshIfNull && !asking && !state.raw)) reading = read()
  return reading
}

async function read(): Promise<ChampionCatalogState> {
  asking = true
  const catalog = await window.api.getChampionNames().catch(() => null)
  asking = false
  if (catalog || !state.settled) publish(catalog)
  if (!catalog && !state.fallbackNames) {
    // Without either table the champions are shown by their type ids.
    await loadChampionNames().then(
      () => publish(state.raw),
      () => {},
    )
  }
  return state
}

function publish(raw: ChampionCatalog | null): void {
  state = {
    names: raw?.names ?? null,
    rarity: raw?.rarity ?? null,
    auras: raw?.auras ?? null,
    fallbackNames: loadedFallbackChampionNames(),
    raw,
    settled: true,
  }
  for (const listener of listeners) listener()
}
