import { boolean, INT32_MAX, type Infer, integerIn, list, nullable, oneOf, record, where } from '../shape.ts'

export const NORMAL = 9
export const HARD = 2

/** Dragon's Lair, Ice Golem's Peak, Fire Knight's Castle, Spider's Den: the regions with Hard stages. */
const REGIONS_WITH_HARD = [206, 207, 208, 209]
/** Sand Devil's Necropolis and Phantom Shogun's Grove. */
const OTHER_REGIONS = [216, 217]

/** How many stages a region has on a difficulty; 0 when it has none. */
export function dungeonStages(regionId: number, difficultyId: number): number {
  const hasHard = REGIONS_WITH_HARD.includes(regionId)
  if (difficultyId === HARD) return hasHard ? 10 : 0
  return hasHard || OTHER_REGIONS.includes(regionId) ? 25 : 0
}

const dungeonStage = where(
  record({ regionId: integerIn(1), difficultyId: oneOf(NORMAL, HARD), stageNumber: integerIn(1) }),
  'a stage of a dungeon',
  ({ regionId, difficultyId, stageNumber }) => stageNumber <= dungeonStages(regionId, difficultyId),
)

/** Greater and Superior potions, whose ids end in 2 and 3, of the five affinities. */
const mixedPotion = where(integerIn(100, 149), 'a potion that can be mixed', id => [2, 3].includes(id % 10))

const potionMix = record({
  outputId: mixedPotion,
  /** What mixing leaves of each ingredient. */
  ingredientReserve: integerIn(0, INT32_MAX),
  silverReserve: integerIn(0),
})

export const dungeonReplayPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** Energy that replays leave untouched. */
  energyReserve: integerIn(0, 100_000),
  dailyEnergyLimit: integerIn(0, 100_000),
  /** One stage of a region, in replay order. */
  stages: list(dungeonStage, { distinct: stage => stage.regionId }),
  /** Null mixes nothing. */
  potionMix: nullable(potionMix),
})

export type DungeonStage = Infer<typeof dungeonStage>
export type PotionMix = Infer<typeof potionMix>
export type DungeonReplayPolicy = Infer<typeof dungeonReplayPolicy>

export const dungeonReplayDefaults: DungeonReplayPolicy = {
  enabled: false,
  energyReserve: 0,
  dailyEnergyLimit: 60,
  stages: [],
  potionMix: null,
}
