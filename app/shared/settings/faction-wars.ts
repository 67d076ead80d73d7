import { boolean, INT32_MAX, type Infer, integerIn, list, oneOf, record, where } from '../shape.ts'
import { HARD, NORMAL } from './difficulty.ts'

/** Takes the highest cleared stage, Hard preferred; its stage number is 0. */
export const AUTOMATIC = 0

/** One for each faction but one: 504 has no crypt. */
export const cryptId = where(integerIn(501, 516), 'a crypt', id => id !== 504)

const cryptRule = where(
  record({
    cryptId,
    difficultyId: oneOf(AUTOMATIC, NORMAL, HARD),
    stageNumber: integerIn(0, 21),
    dailyKeyLimit: integerIn(1, INT32_MAX),
  }),
  'a stage of a crypt',
  ({ difficultyId, stageNumber }) => (difficultyId === AUTOMATIC) === (stageNumber === 0),
)

export const factionWarsPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** A faction without a rule is skipped. */
  crypts: list(cryptRule, { distinct: rule => rule.cryptId }),
})

export type CryptRule = Infer<typeof cryptRule>
export type FactionWarsPolicy = Infer<typeof factionWarsPolicy>

export const factionWarsDefaults: FactionWarsPolicy = { enabled: false, crypts: [] }
