import { difficulty } from './settings/difficulty.ts'
import { boolean, INT32_MAX, type Infer, integerIn, list, nullable, optional, record, where } from './shape.ts'

const stages = integerIn(0, 101)

const difficultyRow = where(
  record({
    difficulty,
    total: stages,
    cleared: nullable(stages),
    open: nullable(stages),
    eclipseKeys: nullable(integerIn(0, 3)),
    amiusCleared: nullable(boolean),
    /** Stages that are left alone until the operator has looked at them. */
    held: nullable(stages),
  }),
  'a row whose counts fit its total',
  ({ total, cleared, open }) => (cleared ?? 0) <= total && (open ?? 0) <= total,
)

/** How an account stands in the Cursed City. Null is a value that the game did not show. */
export const cursedCityStatus = record({
  accountId: integerIn(1),
  rotationRevision: integerIn(0),
  keys: nullable(integerIn(0, INT32_MAX)),
  difficulties: list(difficultyRow, { min: 2, max: 2, distinct: row => row.difficulty }),
  /** Only told when it was asked for. */
  questRewardsReady: optional(boolean),
})

export type CursedCityStatus = Infer<typeof cursedCityStatus>
