import type { ArenaInbox, DemonLordState, PlaytimeRewards, SnapshotAccount } from '../../../shared/snapshot/snapshot.ts'
import { DAY_MS, HOUR_MS, lastMidnight, MINUTE_MS, nextMidnight, stamp } from '../../../shared/time.ts'
import { demoDoomTower } from './doom-tower.ts'

const names = ['Aster', 'Rowan', 'Morrow', 'Ember', 'Vale']

export function demoAccount(pid: number, tick: number, now: number, startedAt: number): SnapshotAccount {
  const keyDueAt = pid === 102 && now < startedAt + 6 * HOUR_MS ? startedAt + 6 * HOUR_MS : null
  return {
    AccountId: pid * 100,
    DisplayName: names[pid - 101] ?? null,
    Level: 60 + (pid % 20),
    RslHelperAccountKey: `um${pid * 100 + 1}`,
    Energy: 184 + (pid - 101) * 20 - (tick % 10),
    Silver: 12_400_000,
    Gems: 680,
    ClassicTokens: 7,
    TagTokens: 10,
    LiveTokens: 2,
    FactionWars: {
      DayUtc: stamp(now).slice(0, 10),
      ValidUntilUtc: stamp(nextMidnight(now)),
      OpenKeyResourceTypeIds: [501, 515],
      Error: null,
    },
    DemonLord: demonLord(now, keyDueAt),
    DoomTower: demoDoomTower(),
    ArenaInbox: arenaInbox(now),
    PlaytimeRewards: pid === 102 ? null : playtimeRewards(pid, now, startedAt),
    MarketStock: null,
    ResourceBalances: [
      { ResourceTypeId: 300, Name: 'AllianceBossKey', Amount: keyDueAt ? 1 : 2 },
      { ResourceTypeId: 400, Name: 'AutoBattleTicket', Amount: 24_340 },
      { ResourceTypeId: 700, Name: 'DoomTowerGoldKey', Amount: 0 },
      { ResourceTypeId: 701, Name: 'DoomTowerSilverKey', Amount: 5 },
      { ResourceTypeId: 1101, Name: 'DoubleAscend_FortressKey', Amount: 6 },
      { ResourceTypeId: 501, Name: 'FractionWarKey_BannerLords', Amount: 0 },
      { ResourceTypeId: 515, Name: 'FractionWarKey_Samurai', Amount: 18 },
    ],
  }
}

function demonLord(now: number, keyDueAt: number | null): DemonLordState {
  /** The boss changes at 10:00. */
  const periodStart = lastMidnight(now - 10 * HOUR_MS) + 10 * HOUR_MS
  const periodEnd = stamp(periodStart + DAY_MS)
  return {
    StartTimeUtc: stamp(periodStart),
    NextRefreshTimeUtc: periodEnd,
    BossPeriodTimeUtc: periodEnd,
    NextKeyAtUtc: keyDueAt === null ? null : stamp(keyDueAt),
    PendingChestDifficultyCount: 0,
    MaxUnlockedId: 5,
    MaxBossKeys: 2,
    Difficulties: [
      {
        DifficultyId: 4,
        HealthLeft: 1_200_000_000,
        DamageTaken: 640_000_000,
        Revision: 9,
        Element: 2,
        OwnAttack: { GivenDamage: 20_000_000, SpentKeys: 2, TotalPower: 3_500_000, HeroCount: 6 },
        Chests: [{ RangeId: 4, MinDamage: 28_000_000, RewardTypeId: 5 }],
      },
      {
        DifficultyId: 5,
        HealthLeft: 1_900_000_000,
        DamageTaken: 1_300_000_000,
        Revision: 11,
        Element: 3,
        OwnAttack: { GivenDamage: 70_280_000, SpentKeys: 1, TotalPower: 4_100_000, HeroCount: 6 },
        Chests: [
          { RangeId: 4, MinDamage: 70_280_000, RewardTypeId: 5 },
          { RangeId: 3, MinDamage: 46_850_000, RewardTypeId: 4 },
        ],
      },
    ],
    Error: null,
  }
}

function arenaInbox(now: number): ArenaInbox {
  const midnight = stamp(nextMidnight(now))
  const midnightAfter = stamp(nextMidnight(now) + DAY_MS)
  return {
    AsOfUtc: stamp(now),
    Error: null,
    Items: [
      { ItemId: 1, ResourceTypeId: 3, Tokens: 5, ExpiresUtc: midnight },
      { ItemId: 2, ResourceTypeId: 3, Tokens: 10, ExpiresUtc: midnightAfter },
      { ItemId: 3, ResourceTypeId: 6, Tokens: 10, ExpiresUtc: midnight },
      { ItemId: 4, ResourceTypeId: 7, Tokens: 5, ExpiresUtc: midnight },
    ],
  }
}

function playtimeRewards(pid: number, now: number, startedAt: number): PlaytimeRewards {
  const [collected, minutesLeft] = pid === 104 ? [7, 20] : [3, 55]
  return {
    Collected: collected,
    Total: 10,
    AllUnlockAtUtc: stamp(Math.max(startedAt, lastMidnight(now)) + minutesLeft * MINUTE_MS),
    ResetAtUtc: stamp(nextMidnight(now)),
  }
}
