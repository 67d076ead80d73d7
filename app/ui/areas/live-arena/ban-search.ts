import type { LegendaryMythicalChampion } from '../../words/champion-rarity.ts'

const MAX_FOUND = 30

/** Names that begin with what is wanted come first. */
export function findChampions(champions: LegendaryMythicalChampion[], wanted: string): LegendaryMythicalChampion[] {
  const placeOf = ({ name }: LegendaryMythicalChampion) => name.toLowerCase().indexOf(wanted)
  const beginning = champions.filter(champion => placeOf(champion) === 0)
  const containing = champions.filter(champion => placeOf(champion) > 0)
  return [...beginning, ...containing].slice(0, MAX_FOUND)
}
