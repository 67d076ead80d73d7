import { resource } from '../../app/shared/resources.ts'
import type { DemonLordDifficulty, DemonLordState } from '../../app/shared/snapshot/snapshot.ts'
import { DAY_MS, HOUR_MS, lastMidnight, stamp } from '../../app/shared/time.ts'
import type { Chance } from './chance.ts'
import type { Stock } from './stock.ts'

const BOSS_HOUR = 10 * HOUR_MS
const HIGHEST = 5
/** Those that the clan has opened. */
export const DIFFICULTIES = [3, 4, 5]

/** What the account did to the Demon Lord in one boss period. */
export interface DemonLord {
  periodStart: number
  attacks: Partial<Record<number, NonNullable<DemonLordDifficulty['OwnAttack']>>>
  /** Difficulties whose chests of an earlier period still wait. */
  unclaimed: number[]
}

export function periodStart(now: number): number {
  return lastMidnight(now - BOSS_HOUR) + BOSS_HOUR
}

/** A new boss; whoever attacked the one before finds chests. */
export function createDemonLord(now: number, before?: DemonLord): DemonLord {
  const attacked = Object.keys(before?.attacks ?? {}).map(Number)
  return {
    periodStart: periodStart(now),
    attacks: {},
    unclaimed: [...new Set([...(before?.unclaimed ?? []), ...attacked])],
  }
}

/** One key's worth of damage. */
export function attackDemonLord({ attacks }: DemonLord, difficulty: number, chance: Chance): number {
  const damage = Math.floor(topChestDamage(difficulty) * (0.9 + 0.6 * chance.fraction()))
  const before = attacks[difficulty] ?? { GivenDamage: 0, SpentKeys: 0, TotalPower: 900_000, HeroCount: 5 }
  const { GivenDamage, SpentKeys } = before
  attacks[difficulty] = { ...before, GivenDamage: GivenDamage + damage, SpentKeys: SpentKeys + 1 }
  return damage
}

export function readDemonLord(demonLord: DemonLord, stock: Stock, now: number): DemonLordState {
  const nextKeyAt = stock.nextAt(resource.demonLordKey)
  const nextPeriod = stamp(demonLord.periodStart + DAY_MS)
  return {
    StartTimeUtc: stamp(demonLord.periodStart),
    NextRefreshTimeUtc: nextPeriod,
    BossPeriodTimeUtc: nextPeriod,
    NextKeyAtUtc: nextKeyAt === null ? null : stamp(nextKeyAt),
    PendingChestDifficultyCount: demonLord.unclaimed.length,
    MaxUnlockedId: HIGHEST,
    MaxBossKeys: 2,
    Difficulties: DIFFICULTIES.map(difficulty => readDifficulty(demonLord, difficulty, now)),
    Error: null,
  }
}

/** The clan fights all day: the boss loses health evenly through its period. */
function readDifficulty({ periodStart, attacks }: DemonLord, difficulty: number, now: number): DemonLordDifficulty {
  const fullHealth = 640_000_000 * (difficulty - 1)
  const damage = Math.floor(fullHealth * 0.9 * ((now - periodStart) / DAY_MS))
  return {
    DifficultyId: difficulty,
    HealthLeft: fullHealth - damage,
    DamageTaken: damage,
    Revision: Math.floor(periodStart / DAY_MS),
    Element: 1 + ((periodStart / DAY_MS + difficulty) & 3),
    OwnAttack: attacks[difficulty] ?? null,
    Chests: [3, 4].map(range => ({
      RangeId: range,
      MinDamage: Math.floor(topChestDamage(difficulty) * (range === 4 ? 1 : 2 / 3)),
      RewardTypeId: range + 1,
    })),
  }
}

export function topChestDamage(difficulty: number): number {
  return { 3: 15_000_000, 4: 28_000_000, 5: 70_280_000 }[difficulty] ?? 6_000_000
}
