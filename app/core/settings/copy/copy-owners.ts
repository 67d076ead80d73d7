import type { PolicyName } from '../../../shared/requests.ts'
import type { RunOrderArea } from '../../../shared/run-order.ts'
import { classicArenaDefaults } from '../../../shared/settings/classic-arena.ts'
import { liveArenaDefaults } from '../../../shared/settings/live-arena.ts'
import { tagArenaDefaults } from '../../../shared/settings/tag-arena.ts'
import type { SettingsStores } from '../stores.ts'

/** One store's part in a copy between accounts. What neither list of members names stays as the destination has it. */
export interface PolicyOwner<T = unknown> {
  area: RunOrderArea | 'Reward collection'
  /** Tells the area's result from others; the announced name unless it says otherwise. */
  kind?: string
  announce: PolicyName
  store: { settings: (accountId: number) => T | null; save: (accountId: number, policy: unknown) => T }
  /** Answers null for an account that never saved, which then has nothing to give. */
  read?: (accountId: number) => T | null
  /** What an account starts from that never saved, when the store does not say it. */
  defaults?: T
  /** Members that every copy takes over, with their labels, in the order of the preview. */
  portable: Labels<T>
  /** Those that it takes over only when asked for switches. */
  switches?: Labels<T>
}

type Labels<T> = { readonly [Member in keyof T]?: string }

/** Holds the labels to members that the store's policies have. */
function owner<T extends object>(row: PolicyOwner<T>): PolicyOwner {
  return row
}

export function classicArenaRules({ classicArena }: SettingsStores): PolicyOwner {
  return owner({
    area: 'Classic Arena',
    announce: 'classic-arena',
    store: classicArena,
    defaults: classicArenaDefaults,
    portable: {
      maxOpponentTeamPower: 'Maximum opponent team power',
      avoidChampionIds: 'Avoid opponent champion families (base type IDs)',
      skipAfterLoss: 'Skip opponent after a loss',
      opponentSkipHours: 'Opponent skip duration (hours)',
      battleLimit: 'Battles per run (0 = until tokens run out)',
      useExpiringInboxRefills: 'Use inbox refills expiring within 24 hours',
      additionalInboxRefillsPerDay: 'Additional inbox refills per game day',
    },
  })
}

/** The Classic Arena's own switch is a member of the daily policy. */
export function classicArenaSwitch({ dailyPolicy }: SettingsStores): PolicyOwner {
  return owner({
    area: 'Classic Arena',
    kind: 'classic-arena-switch',
    announce: 'daily',
    store: dailyPolicy,
    portable: {},
    switches: { arenaFarmingEnabled: 'Classic Arena run-order switch' },
  })
}

/** The other areas whose settings can go to another account, in the order in which they are saved. */
export function buildOwners(stores: SettingsStores): PolicyOwner[] {
  const { liveArena, tagArena } = stores
  return [
    owner({
      area: 'Live Arena',
      announce: 'live-arena',
      store: liveArena,
      read: accountId => liveArena.read(accountId),
      defaults: liveArenaDefaults,
      portable: {
        selectedTags: 'Champion pool tags',
        banPriority: 'Opponent bans (ordered families)',
        autoSpeedAura: 'Auto highest Arena/All Speed Aura leader',
        useExpiringInboxRefills: 'Use inbox refills expiring within 24 hours',
        additionalInboxRefillsPerDay: 'Additional inbox refills per game day',
        maxGemRefillsPerReset: 'Maximum gem refills per shop reset',
      },
      switches: { enabled: 'Live Arena switch' },
    }),
    owner({
      area: 'Tag Team Arena',
      announce: 'tag-arena',
      store: tagArena,
      read: accountId => tagArena.read(accountId),
      defaults: tagArenaDefaults,
      portable: {
        maxOpponentTeamPower: 'Maximum opponent team power',
        tokenReserve: 'Token reserve (legacy)',
        stopAfterLoss: 'Stop after a loss',
        avoidChampionIds: 'Avoid opponent squad champion families (base type IDs)',
        useExpiringInboxRefills: 'Use inbox refills expiring within 24 hours',
        additionalInboxRefillsPerDay: 'Additional inbox refills per game day',
        maxGemRefillsPerReset: 'Gem refills per ladder reset (limit)',
      },
      switches: { enabled: 'Tag Team Arena switch' },
    }),
    owner({
      area: 'Iron Twins',
      announce: 'iron-twins',
      store: stores.ironTwins,
      portable: { purchaseSundayKeys: 'Buy the Sunday key refill (150 gems)' },
      switches: { enabled: 'Iron Twins switch' },
    }),
    owner({
      area: 'Doom Tower',
      announce: 'doom-tower',
      store: stores.doomTower,
      portable: {
        difficultyOrder: 'Progression difficulty order (null = Hard first)',
        silverTargets: 'Silver repeat boss targets',
        secretRoomsEnabled: 'Open secret rooms',
      },
      switches: {
        progressionEnabled: 'Doom Tower switch (progression)',
        silverEnabled: 'Silver farming switch',
      },
    }),
    owner({
      area: 'Demon Lord',
      announce: 'demon-lord',
      store: stores.demonLord,
      portable: {
        useCumulativeDamage: 'Use multiple keys per difficulty',
        preResetLockoutEnabled: 'Lock out keys before reset',
        preResetLockoutHours: 'Pre-reset lockout hours',
        difficultyOrder: 'Difficulty order',
        disabledDifficulties: 'Disabled difficulties',
      },
    }),
    owner({
      area: 'Grim Forest',
      announce: 'grim-forest',
      store: stores.grimForest,
      portable: {
        mimicsEnabled: 'Fight Mimics',
        treasureGoblinsEnabled: 'Fight Phrygius (Treasure Goblin)',
        areaBossesEnabled: 'Fight roaming area bosses',
        finalBossEnabled: 'Fight Leshun',
        extraHighZoneEnabled: 'Fight Extra High zone stages',
        vendorGoldEnabled: 'Vendor buys with Gold',
        vendorCoinsEnabled: 'Vendor buys with Grim Coins',
        championPickPriority: 'Champion pick priority',
      },
      switches: { enabled: 'Grim Forest switch' },
    }),
    owner({
      area: 'Daily quests',
      kind: 'daily-policy',
      announce: 'daily',
      store: stores.dailyPolicy,
      portable: { firstObjective: 'First objective' },
      switches: { dailyQuestsEnabled: 'Daily quests switch', arenaFarmingEnabled: 'Classic Arena switch' },
    }),
    owner({
      area: 'Reward collection',
      announce: 'quest-rewards',
      store: stores.questRewards,
      portable: {
        daily: 'Claim daily quest rewards',
        weekly: 'Claim weekly quest rewards',
        monthly: 'Claim monthly quest rewards',
        advanced: 'Claim advanced quest rewards',
      },
    }),
    owner({
      area: 'Reward collection',
      announce: 'shop-rewards',
      store: stores.shopRewards,
      portable: { collectRewards: 'Collect shop rewards' },
    }),
    owner({
      area: 'Reward collection',
      announce: 'gem-mine',
      store: stores.gemMine,
      portable: { collectRewards: 'Collect gem mine rewards' },
    }),
  ]
}
