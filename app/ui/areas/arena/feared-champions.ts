import { useMemo } from 'react'
import { useChampionCatalog } from '../../feeds/champion-catalog.ts'
import { type LegendaryMythicalChampion, legendaryAndMythicalChampions } from '../../words/champion-rarity.ts'

/** Those that are worth avoiding or banning, by name */
export function useFearedChampions(): LegendaryMythicalChampion[] {
  const { names, rarity, fallbackNames } = useChampionCatalog()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names that ship with the window come later than it
  return useMemo(() => legendaryAndMythicalChampions(names, rarity), [names, rarity, fallbackNames])
}
