import { type Infer, integer, list, nullable, record, string } from '../shape.ts'

const attack = record({ GivenDamage: integer, SpentKeys: integer, TotalPower: integer, HeroCount: integer })

const chest = record({ RangeId: integer, MinDamage: nullable(integer), RewardTypeId: integer })

const difficulty = record({
  DifficultyId: integer,
  HealthLeft: integer,
  DamageTaken: integer,
  Revision: integer,
  Element: integer,
  /** The account's own attack in this boss period. */
  OwnAttack: nullable(attack),
  Chests: list(chest),
})

/** The Demon Lord's boss period: either a read, or nothing but `Error`. */
export const demonLord = record({
  StartTimeUtc: nullable(string),
  NextRefreshTimeUtc: nullable(string),
  BossPeriodTimeUtc: nullable(string),
  /** Null when no key is regenerating. */
  NextKeyAtUtc: nullable(string),
  PendingChestDifficultyCount: nullable(integer),
  MaxUnlockedId: nullable(integer),
  /** Keys regenerate up to this number. */
  MaxBossKeys: nullable(integer),
  Difficulties: list(difficulty),
  Error: nullable(string),
})

export type DemonLordDifficulty = Infer<typeof difficulty>
export type DemonLordState = Infer<typeof demonLord>
