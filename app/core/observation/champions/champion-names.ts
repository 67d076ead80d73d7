import { createHash } from 'node:crypto'
import type { AuraRecord, ChampionCatalog } from '../../../shared/champions.ts'
import { isRecord } from '../../../shared/shape.ts'
import { decodeBlockArray } from './lz4-block-array.ts'
import { readStaticTables, type StaticTables } from './static-tables.ts'

/** Facts of the game's English data. A file that disagrees is in another language or of an unknown build. */
const SENTINELS = { 10: 'Vergis', 30: 'Apothecary', 40: 'Coldheart' }
const RARITY_SENTINELS = { 10: 4, 30: 3, 50: 1, 90: 5, 8210: 6 }
/** Of each champion's first leader aura. */
const AURA_SENTINELS = {
  30: { stat: 3, amount: 21, isFlat: false, area: 2 },
  90: { stat: 4, amount: 28, isFlat: false, area: 3 },
}

const NAME_KEY = /^l10n:hero-type\/name\?id=(\d+)#static$/

/** Reads the champions out of one of the game's static-data files; null when anything about the file is wrong. */
export function decodeChampionNames(file: Buffer): ChampionCatalog | null {
  const data = decodeBlockArray(file)
  const tables = data && readStaticTables(data)
  if (!tables) return null
  const texts = readNames(tables)
  const rarity = Object.fromEntries(tables.heroes.grades)
  const auras = Object.fromEntries(tables.heroes.auras)
  if (!showsSentinels({ names: texts, rarity, auras })) return null
  const names = { ...Object.fromEntries(tables.heroes.names), ...texts }
  return {
    names,
    rarity,
    auras,
    provenance: {
      cacheSha256: createHash('sha256').update(file).digest('hex'),
      cacheEncoding: 'MessagePack, LZ4 block array (extension type 98)',
      table: 'ca',
      key: 'l10n:hero-type/name?id={heroTypeId}#static',
      language: 'English',
      entries: Object.keys(names).length,
      variantTable: 'h.h',
      variantKey: 'hero-type record hn.d',
      variantEntries: Object.keys(names).length - Object.keys(texts).length,
      rarityTable: 'h.h',
      rarityEntries: tables.heroes.grades.size,
      auraTable: 'h.h',
      auraEntries: tables.heroes.auras.size,
    },
  }
}

function readNames({ texts }: StaticTables): Record<string, string> {
  const names: Record<string, string> = {}
  for (const [key, text] of texts) {
    const id = NAME_KEY.exec(key)?.[1]
    if (id && text.trim()) names[id] = text
  }
  return names
}

/** Also judges a catalogue that was kept on disk, of which nothing is certain. */
export function showsSentinels(catalog: Record<'names' | 'rarity' | 'auras', unknown>): boolean {
  const { names, rarity, auras } = catalog
  if (!isRecord(names) || !isRecord(rarity) || !isRecord(auras)) return false
  return (
    holdsAll(names, SENTINELS) &&
    holdsAll(rarity, RARITY_SENTINELS) &&
    Object.entries(AURA_SENTINELS).every(([id, expected]) => holdsAll(firstAura(auras[id]), expected))
  )
}

function firstAura(auras: unknown): Partial<AuraRecord> {
  return Array.isArray(auras) && isRecord(auras[0]) ? auras[0] : {}
}

function holdsAll(actual: object, expected: object): boolean {
  return Object.entries(expected).every(([name, value]) => actual[name as keyof typeof actual] === value)
}
