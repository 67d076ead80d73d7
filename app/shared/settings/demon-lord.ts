import { boolean, type Infer, integerIn, list, nullable, optional, record, string, textOf } from '../shape.ts'
import { utcStamp } from '../time.ts'

export const DEMON_LORD_DIFFICULTY_COUNT = 6

/** Easy, Normal, Hard, Brutal, Nightmare and Ultra-Nightmare, from 0. */
export const demonLordDifficulty = integerIn(0, DEMON_LORD_DIFFICULTY_COUNT - 1)

/** A team preset of the game. */
export const teamPreset = integerIn(1, 15)

const preResetLockoutHours = integerIn(1, 24)

/** What may be saved: the store fills in what is left out. */
export const demonLordUpdate = record({
  /** Keys of a day: one for each difficulty that is on, whatever is sent here. */
  dailyKeyBudget: optional(integerIn(0, DEMON_LORD_DIFFICULTY_COUNT)),
  /** Highest priority first. Difficulties that are off keep their place. */
  difficultyOrder: list(demonLordDifficulty, { min: DEMON_LORD_DIFFICULTY_COUNT, distinct: true }),
  disabledDifficulties: list(demonLordDifficulty, { distinct: true }),
  /** Spends several keys on one difficulty until the damage for its top chest is reached. */
  useCumulativeDamage: optional(boolean),
  /** Keeps keys back during the last hours before the daily reset. */
  preResetLockoutEnabled: optional(boolean),
  preResetLockoutHours: optional(preResetLockoutHours),
  /** Fights while the Rare quest is open and the current team cannot qualify for it. */
  advancedRarePresetId: optional(nullable(teamPreset)),
})

export type DemonLordUpdate = Infer<typeof demonLordUpdate>

export type DemonLordPolicy = Required<Omit<DemonLordUpdate, 'advancedRarePresetId'>> & {
  advancedRarePresetId?: number
}

export const demonLordDefaults: DemonLordPolicy = {
  dailyKeyBudget: 4,
  difficultyOrder: [5, 4, 3, 2, 1, 0],
  disabledDifficulties: [0, 1],
  useCumulativeDamage: true,
  preResetLockoutEnabled: false,
  preResetLockoutHours: 1,
}

export const demonLordDamage = integerIn(0)

/** A fight whose damage missed the game's target: no more keys go until the operator has looked at it. */
export const demonLordHold = record({
  accountId: integerIn(1),
  difficulty: demonLordDifficulty,
  keysSpent: integerIn(0),
  damage: demonLordDamage,
  target: demonLordDamage,
  bossPeriod: nullable(string),
  dayStartUtc: nullable(string),
  revision: integerIn(0),
})

export type DemonLordHold = Infer<typeof demonLordHold>

/** One spent key. */
const historyRow = record({
  id: textOf(1, Number.POSITIVE_INFINITY),
  /** The UTC date on which the boss period began. */
  bossDay: string,
  startedAt: nullable(utcStamp),
  difficulty: demonLordDifficulty,
  /** Null when the key was spent without a verified result. */
  damage: nullable(demonLordDamage),
})

export const demonLordHistory = list(historyRow, { distinct: row => row.id })

export type DemonLordHistoryRow = Infer<typeof historyRow>

/** The operator has looked at the keys that missed their damage on a difficulty. */
export const demonLordReview = record({
  accountId: integerIn(1),
  difficulty: demonLordDifficulty,
  reviewedAtUtc: utcStamp,
})

export type DemonLordReview = Infer<typeof demonLordReview>
