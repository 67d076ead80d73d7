import { useMemo } from 'react'
import { useChampionCatalog } from '../feeds/champion-catalog.ts'
import { championName } from '../words/champion-names.ts'
import { rarityOfChampion } from '../words/champion-rarity.ts'

/** How champions are called and what rank they have, by their type ids. */
export function useChampions() {
  const { names, rarity, fallbackNames } = useChampionCatalog()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names that ship with the window come later than it
  return useMemo(
    () => ({
      nameOf: (typeId: number) => championName(typeId, names),
      gradeOf: (typeId: number) => rarityOfChampion(typeId, names, rarity),
    }),
    [names, rarity, fallbackNames],
  )
}
