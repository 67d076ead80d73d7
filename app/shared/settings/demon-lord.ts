import { boolean, type Infer, integerIn, list, nullable, optional, record } from '../shape.ts'

/** Easy, Normal, Hard, Brutal, Nightmare and Ultra-Nightmare, from 0. */
export const demonLordDifficulty = integerIn(0, 5)
const DIFFICULTIES = 6

/** A team preset of the game. */
export const teamPreset = integerIn(1, 15)

export const preResetLockoutHours = integerIn(1, 24)

/** What may be saved: the store fills in what is left out. */
export const demonLordUpdate = record({
  /** Keys of a day: one for each difficulty that is on, whatever is sent here. */
  dailyKeyBudget: optional(integerIn(0, DIFFICULTIES)),
  /** Highest priority first. Difficulties that are off keep their place. */
  difficultyOrder: list(demonLordDifficulty, { min: DIFFICULTIES, max: DIFFICULTIES, distinct: true }),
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

/** A fight whose damage missed the game's target and that nobody has looked at yet: no more keys until then. */
export interface DemonLordHold {
  accountId: number
  difficulty: number
  keysSpent: number
  damage: number
  target: number
  bossPeriod: string | null
  dayStartUtc: string | null
  revision: number
}

/** One spent key. */
export interface DemonLordHistoryRow {
  id: string
  /** UTC date on which the boss period began. */
  bossDay: string
  startedAt: string | null
  difficulty: number
  /** Null when the key was spent without a verified result. */
  damage: number | null
}
