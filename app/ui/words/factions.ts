import { HERALDRY, type LiveryKey } from '../look/heraldry.ts'

/** In the game’s order, which also numbers their crypts and the keys to them */
const FACTIONS: LiveryKey[] = [
  'banner-lords',
  'high-elves',
  'sacred-order',
  'argonites',
  'ogryn-tribes',
  'lizardmen',
  'skinwalkers',
  'orcs',
  'demonspawn',
  'undead-hordes',
  'dark-elves',
  'knights-revenant',
  'barbarians',
  'sylvan-watchers',
  'shadowkin',
  'dwarves',
]
const FIRST_CRYPT = 501

/** Of all factions; the game has no crypt for the Argonites. */
export const FACTION_CRYPTS = FACTIONS.map((faction, place) => ({
  id: FIRST_CRYPT + place,
  faction,
  name: HERALDRY[faction].name,
})).filter(({ faction }) => faction !== 'argonites')

/** The faction of a crypt, which bears the id of its key. */
export function factionName(cryptId: number): string {
  const faction = FACTIONS[cryptId - FIRST_CRYPT]
  return faction ? HERALDRY[faction].name : `Crypt ${cryptId}`
}
