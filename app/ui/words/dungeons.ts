/** The dungeons that can be replayed, by their regions */
export const DUNGEONS = [
  { regionId: 206, name: 'Dragon’s Lair' },
  { regionId: 207, name: 'Ice Golem’s Peak' },
  { regionId: 208, name: 'Fire Knight’s Castle' },
  { regionId: 209, name: 'Spider’s Den' },
  { regionId: 216, name: 'Sand Devil’s Necropolis' },
  { regionId: 217, name: 'Phantom Shogun’s Grove' },
]

export function dungeonName(regionId: number): string {
  return DUNGEONS.find(dungeon => dungeon.regionId === regionId)?.name ?? String(regionId)
}
