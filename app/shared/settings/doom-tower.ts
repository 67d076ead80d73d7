import { boolean, type Infer, integerIn, list, nullable, oneOf, record } from '../shape.ts'

const NORMAL = 1
const HARD = 2

export const MAX_SILVER_TARGETS = 3

export const doomTowerPolicy = record({
  /** The order in which gold keys take the difficulties; null takes Hard first. */
  difficultyOrder: nullable(list(oneOf(NORMAL, HARD), { min: 2, max: 2, distinct: true })),
  /** The area's switch in the Run order: the two below do nothing without it. */
  progressionEnabled: boolean,
  /** Repeats bosses with silver keys. */
  silverEnabled: boolean,
  /** Champion type ids of the bosses to repeat, in strict priority order. */
  silverTargets: nullable(list(integerIn(1), { min: 1, max: MAX_SILVER_TARGETS })),
  secretRoomsEnabled: boolean,
})

export type DoomTowerPolicy = Infer<typeof doomTowerPolicy>

export const doomTowerDefaults: DoomTowerPolicy = {
  difficultyOrder: null,
  progressionEnabled: false,
  silverEnabled: true,
  silverTargets: [22600],
  secretRoomsEnabled: true,
}
