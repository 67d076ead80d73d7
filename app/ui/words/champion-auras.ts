import builtInAuras from '../../champion-auras.json' with { type: 'json' }
import { type AuraRecord, aurasIn, type ChampionAuraTable } from '../../shared/champions.ts'

const STAT_LABELS: Record<number, string> = { 1: 'HP', 2: 'ATK', 3: 'DEF', 4: 'SPD', 5: 'RES', 6: 'ACC', 7: 'C.RATE' }
const AREA_LABELS: Record<number, string> = {
  1: 'Campaign',
  2: 'Dungeons',
  3: 'Arena',
  5: 'Faction Crypts',
  7: 'Doom Tower',
}
const ELEMENT_LABELS: Record<number, string> = { 1: 'Magic', 2: 'Force', 3: 'Spirit', 4: 'Void' }

export function aurasOfChampion(typeId: number, auras?: ChampionAuraTable | null): AuraRecord[] {
  return aurasIn(auras ?? builtInAuras, typeId)
}

/** Such as "+33% Dungeons DEF" or "+50 Magic All RES". */
export function describeAura(aura: AuraRecord): string {
  const { stat, amount, isFlat, area } = aura
  const size = `+${amount}${isFlat ? '' : '%'}`
  const place = area === null ? 'All' : (AREA_LABELS[area] ?? `Area ${area}`)
  return `${size} ${conditionOf(aura)}${place} ${STAT_LABELS[stat] ?? `Stat ${stat}`}`
}

function conditionOf({ element, faction, rarity }: AuraRecord): string {
  if (element !== null) return `${ELEMENT_LABELS[element] ?? `El ${element}`} `
  if (faction !== null) return 'Faction '
  return rarity === null ? '' : 'Rarity '
}
