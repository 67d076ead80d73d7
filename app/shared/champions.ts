import type { RosterHeroObservation, RosterReading } from './snapshot/roster.ts'

/** The tables of champions, keyed by champion type id in decimal digits. */
export type ChampionNameTable = Record<string, string>

/** From 1, common, to 5, legendary, and 6, mythical. */
export type ChampionRarityTable = Record<string, number>

/** A champion without leader auras is absent. */
export type ChampionAuraTable = Record<string, AuraRecord[]>

/** What a team leader gives the team. A null condition limits nothing. */
export interface AuraRecord {
  /** 1 HP, 2 ATK, 3 DEF, 4 SPD, 5 RES, 6 ACC, 7 C.RATE. */
  stat: number
  /** Points when flat, else percent. */
  amount: number
  isFlat: boolean
  /** 1 Campaign, 2 Dungeons, 3 Arena, 5 Faction Crypts, 7 Doom Tower. */
  area: number | null
  /** 1 Magic, 2 Force, 3 Spirit, 4 Void. */
  element: number | null
  faction: number | null
  rarity: number | null
}

/** A roster that also says what each champion gives as a leader. */
export interface RosterWithAuras extends Omit<RosterReading, 'Heroes'> {
  Heroes: (RosterHeroObservation & { Auras: AuraRecord[] })[]
}

/** What the installed game itself says about its champions. */
export interface ChampionCatalog {
  names: ChampionNameTable
  rarity: ChampionRarityTable
  auras: ChampionAuraTable
  /** Which file it was read from, and how much was found. */
  provenance: Record<string, string | number>
}

/** A champion and its ascensions are one family: the type ids from a multiple of ten on. */
export function championFamilyBase(typeId: number): number {
  return typeId < 10 ? typeId : typeId - (typeId % 10)
}

/** Each family once, in the order in which the champions name them. */
export function championFamilies(typeIds: number[]): number[] {
  return [...new Set(typeIds.map(championFamilyBase))]
}

/** The marks that a player can give champions: Favorite, Tag I to III, Attack, Defence, Support, Speed, Arena I and II. */
export const HERO_MARKER_CODES = [1, 100, 101, 102, 200, 201, 202, 203, 300, 301]

/** A champion that the table does not know by itself leads like the base of its family. */
export function aurasIn(table: ChampionAuraTable, typeId: number): AuraRecord[] {
  return table[typeId] ?? table[championFamilyBase(typeId)] ?? []
}

const SPEED = 4
const ARENA = 3

/** The best percentage of speed that the leader gives every team in the Arena; 0 without one. */
export function arenaSpeedAuraPercent(auras: AuraRecord[]): number {
  return Math.max(0, ...auras.filter(isArenaSpeedAura).map(aura => aura.amount))
}

function isArenaSpeedAura({ stat, isFlat, area, element, faction, rarity }: AuraRecord): boolean {
  const forEveryone = element === null && faction === null && rarity === null
  return stat === SPEED && !isFlat && forEveryone && (area === null || area === ARENA)
}
