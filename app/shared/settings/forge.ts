import { boolean, either, INT32_MAX, type Infer, integerIn, list, oneOf, record, where } from '../shape.ts'

/** Artifacts of 3–4, 4–5 and 5–6 stars: of Resilience, then of Perception. */
const recipe = oneOf(37010, 37020, 37030, 38010, 38020, 38030)

const charm = oneOf(
  0, // none
  ...[8001, 8002, 8003], // Rank, Rarity, Mythical
  ...[8051, 8052, 8053, 8054, 8055, 8056], // Weapon, Helmet, Shield, Gloves, Chestplate, Boots
  ...[8101, 8102, 8103, 8104], // HP, Attack, Defense, Speed
  ...[8105, 8106, 8107, 8108], // Crit rate, Crit damage, Resistance, Accuracy
)

/** Materials come in sets of four grades, whose ids end in 0 to 3. */
const relicMaterial = where(integerIn(4100, 4203), 'a relic material', id => id % 10 <= 3)

const gameAmount = integerIn(0, INT32_MAX)

/** Slots of a relic mix; each takes 25 of its material. */
export const RELIC_SLOTS = 4

export const forgePolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** What may be crafted. */
  recipeIds: list(recipe, { distinct: true }),
  /** Crafts of a game day. */
  dailyAttempts: integerIn(0, 10),
  /** What crafting leaves untouched: silver, then each material and charm. */
  silverReserve: integerIn(0),
  materialReserve: gameAmount,
  /** The charm for the Advanced Charm quest. */
  charmId: charm,
  charmReserve: gameAmount,
  /** The materials of a relic mix, one a slot, or nothing at all. */
  relicSlots: either(list(relicMaterial, { max: 0 }), list(relicMaterial, { min: RELIC_SLOTS, max: RELIC_SLOTS })),
})

export type ForgePolicy = Infer<typeof forgePolicy>

export const forgeDefaults: ForgePolicy = {
  enabled: false,
  recipeIds: [],
  dailyAttempts: 1,
  silverReserve: 0,
  materialReserve: 0,
  charmId: 0,
  charmReserve: 0,
  relicSlots: [],
}
