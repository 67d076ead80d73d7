const FACTIONS = [
  'Banner Lords',
  'High Elves',
  'Sacred Order',
  'Argonites',
  'Ogryn Tribes',
  'Lizardmen',
  'Skinwalkers',
  'Orcs',
  'Demonspawn',
  'Undead Hordes',
  'Dark Elves',
  'Knights Revenant',
  'Barbarians',
  'Sylvan Watchers',
  'Shadowkin',
  'Dwarves',
]

/** The faction of a crypt, which bears the id of its key. */
export function factionName(cryptId: number): string {
  return FACTIONS[cryptId - 501] ?? `Crypt ${cryptId}`
}
