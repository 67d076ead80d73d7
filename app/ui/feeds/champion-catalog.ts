import { useSyncExternalStore } from 'react'
import type { ChampionCatalog, ChampionNameTable } from '../../shared/champions.ts'
import { loadChampionNames, loadedFallbackChampionNames } from '../words/champion-names.ts'
import { Listenable } from './listenable.ts'

interface ChampionCatalogState {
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

const catalog = new Listenable<ChampionCatalogState>({ fallbackNames: null, raw: null, settled: false })
let reading: Promise<ChampionCatalogState> | undefined
let asking = false

/** What the installed game says about its champions. The core is asked once for the whole window. */
export function useChampionCatalog(): ChampionCatalogState {
  return useSyncExternalStore(followChampionCatalog, championCatalog)
}

export function championCatalog(): ChampionCatalogState {
  return catalog.state
}

export function followChampionCatalog(listener: () => void): () => void {
  void fetchChampionCatalog()
  return catalog.subscribe(listener)
}

/** The settled catalogue. With `refreshIfNull`, the core is asked again when its last answer was empty. */
export function fetchChampionCatalog({ refreshIfNull = false } = {}): Promise<ChampionCatalogState> {
  if (!reading || (refreshIfNull && !asking && !catalog.state.raw)) reading = read()
  return reading
}

async function read(): Promise<ChampionCatalogState> {
  asking = true
  const raw = await window.api.getChampionNames().catch(() => null)
  asking = false
  if (raw || !catalog.state.settled) publish(raw)
  if (!raw && !catalog.state.fallbackNames) {
    // Without either table the champions are shown by their type ids.
    await loadChampionNames().then(
      () => publish(catalog.state.raw),
      () => {},
    )
  }
  return catalog.state
}

function publish(raw: ChampionCatalog | null): void {
  catalog.renew({
    names: raw?.names ?? null,
    rarity: raw?.rarity ?? null,
    auras: raw?.auras ?? null,
    fallbackNames: loadedFallbackChampionNames(),
    raw,
    settled: true,
  })
}
