import { readFileSync } from 'node:fs'
import { type AuraRecord, aurasIn, type ChampionAuraTable, type RosterWithAuras } from '../../shared/champions.ts'
import type { RosterReading } from '../../shared/snapshot/roster.ts'

const shippedTable = new URL('../../champion-auras.json', import.meta.url)
let fallbackAuras: ChampionAuraTable | undefined

/** The table that ships with the system, read when it is first needed. A damaged one knows no auras. */
function loadFallbackAuras(): ChampionAuraTable {
  fallbackAuras ??= readShippedTable()
  return fallbackAuras
}

function readShippedTable(): ChampionAuraTable {
  try {
    return JSON.parse(readFileSync(shippedTable, 'utf8'))
  } catch {
    return {}
  }
}

/** What the champion gives as a leader, as the game's own table says, or else the shipped one; never both. */
export function aurasForChampion(typeId: number, auraTable: ChampionAuraTable | null = null): AuraRecord[] {
  return aurasIn(auraTable ?? loadFallbackAuras(), typeId)
}

export function enrichRosterWithAuras(
  roster: RosterReading,
  liveAuras: ChampionAuraTable | null = null,
): RosterWithAuras {
  const Heroes = roster.Heroes.map(hero => ({ ...hero, Auras: aurasForChampion(hero.TypeId, liveAuras) }))
  return { ...roster, Heroes }
}
