import { boolean, type Infer, integerIn, list, nullable, record } from '../shape.ts'
import { difficulty } from './difficulty.ts'

export const MAX_SILVER_TARGETS = 3

export const doomTowerPolicy = record({
  /** The order in which gold keys take the difficulties; null takes Hard first. */
  difficultyOrder: nullable(list(difficulty, { min: 2, max: 2, distinct: true })),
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
