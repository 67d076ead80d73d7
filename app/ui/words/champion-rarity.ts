import { type ChampionNameTable, type ChampionRarityTable, championFamilyBase } from '../../shared/champions.ts'
import { resolveChampionNameTable } from './champion-names.ts'
import builtInRarity from './champion-rarity.json' with { type: 'json' }

const RARITY_WORDS: Record<number, LegendaryMythicalChampion['rarity']> = { 5: 'Legendary', 6: 'Mythical' }

/** A champion that may be avoided or banned, by the base of its family. */
export interface LegendaryMythicalChampion {
  id: number
  name: string
  rarity: 'Legendary' | 'Mythical'
}

export function rarityOfChampion(
  typeId: number,
  names?: ChampionNameTable | null,
  rarity?: ChampionRarityTable | null,
): number | null {
  const table = rarityTable(names, rarity)
  return table[typeId] ?? table[championFamilyBase(typeId)] ?? null
}

/** By name; champions without a name are left out. */
export function legendaryAndMythicalChampions(
  names?: ChampionNameTable | null,
  rarity?: ChampionRarityTable | null,
): LegendaryMythicalChampion[] {
  const nameTable = resolveChampionNameTable(names)
  const champions: LegendaryMythicalChampion[] = []
  for (const [key, grade] of Object.entries(rarityTable(names, rarity))) {
    const id = Number(key)
    const name = nameTable[key]
    const word = RARITY_WORDS[grade]
    if (word && name !== undefined && championFamilyBase(id) === id) champions.push({ id, name, rarity: word })
  }
  const { compare } = new Intl.Collator()
  return champions.sort((one, other) => compare(one.name, other.name) || one.id - other.id)
}

/** The game's own grades count only together with its names. */
function rarityTable(names?: ChampionNameTable | null, rarity?: ChampionRarityTable | null): ChampionRarityTable {
  return (names && rarity) || builtInRarity
}
