import type { ChampionNameTable } from '../../shared/champions.ts'

let builtInNames: ChampionNameTable | null = null
let loading: Promise<ChampionNameTable> | undefined

/** The names that ship with the window, for when the installed game cannot tell them. Loaded once, on demand. */
export function loadChampionNames(): Promise<ChampionNameTable> {
  loading ??= import('./champion-names.json', { with: { type: 'json' } }).then(module => {
    builtInNames = module.default
    return builtInNames
  })
  return loading
}

export function loadedFallbackChampionNames(): ChampionNameTable | null {
  return builtInNames
}

/** The given table, else the built-in one; empty until that is loaded. */
export function resolveChampionNameTable(names?: ChampionNameTable | null): ChampionNameTable {
  return names ?? builtInNames ?? {}
}

/** Names differ within a family, so only the exact type id counts. */
export function championName(typeId: number, names?: ChampionNameTable | null): string {
  return resolveChampionNameTable(names)[typeId] ?? `Unknown champion (Type ID ${typeId})`
}

export function championNameWithTypeId(typeId: number, names?: ChampionNameTable | null): string {
  const name = resolveChampionNameTable(names)[typeId]
  return name === undefined ? championName(typeId, names) : `${name} (Type ID ${typeId})`
}
