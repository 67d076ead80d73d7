import type { AccountIdentity } from '../../app/shared/observation.ts'
import { resource } from '../../app/shared/resources.ts'
import { RUN_ORDER_AREAS } from '../../app/shared/run-order.ts'
import { classicArenaDefaults } from '../../app/shared/settings/classic-arena.ts'
import type { CursedCityPolicy } from '../../app/shared/settings/cursed-city.ts'
import { type DailyPolicy, dailyPolicyDefaults } from '../../app/shared/settings/daily-policy.ts'
import { type DemonLordPolicy, demonLordDefaults } from '../../app/shared/settings/demon-lord.ts'
import { type DoomTowerPolicy, doomTowerDefaults } from '../../app/shared/settings/doom-tower.ts'
import type { DungeonReplayPolicy } from '../../app/shared/settings/dungeon-replay.ts'
import { AUTOMATIC } from '../../app/shared/settings/faction-wars.ts'
import type { ForgePolicy } from '../../app/shared/settings/forge.ts'
import { type GrimForestPolicy, grimForestDefaults } from '../../app/shared/settings/grim-forest.ts'
import { type IronTwinsPolicy, ironTwinsDefaults } from '../../app/shared/settings/iron-twins.ts'
import type { LiveArenaPolicy } from '../../app/shared/settings/live-arena.ts'
import { type TagArenaPolicy, tagArenaDefaults } from '../../app/shared/settings/tag-arena.ts'
import type { WindowlessCore } from '../support/windowless-core.ts'

/** An account of the day, and what its operator has saved for it. An area that is not named is off. */
export interface Player {
  name: string
  /** What it owns at first, by resource type, where that matters. */
  stock?: Record<number, number>
  quests?: Partial<DailyPolicy>
  classicArena?: Partial<typeof classicArenaDefaults>
  tagArena?: Partial<TagArenaPolicy>
  liveArena?: Partial<LiveArenaPolicy>
  demonLord?: Partial<DemonLordPolicy>
  doomTower?: Partial<DoomTowerPolicy>
  ironTwins?: Partial<IronTwinsPolicy>
  grimForest?: Partial<GrimForestPolicy>
  cursedCity?: Partial<CursedCityPolicy>
  /** The most keys for each crypt. */
  factionWars?: number
  dungeons?: Partial<DungeonReplayPolicy>
  forge?: Partial<ForgePolicy>
  /** Whether rewards are collected. */
  rewards?: true
}

const CRYPTS = Array.from({ length: 16 }, (_, index) => 501 + index).filter(crypt => crypt !== 504)
const DRAGON = { regionId: 206, difficultyId: 9, stageNumber: 20 } as const
const SPIDER = { regionId: 209, difficultyId: 9, stageNumber: 15 } as const

export const players: Player[] = [
  {
    name: 'Everything',
    quests: {},
    classicArena: {},
    tagArena: {},
    liveArena: {},
    demonLord: {},
    doomTower: {},
    ironTwins: {},
    grimForest: {},
    cursedCity: {},
    factionWars: 12,
    dungeons: { stages: [DRAGON], dailyEnergyLimit: 160, energyReserve: 100 },
    forge: { recipeIds: [37010, 38010], dailyAttempts: 3 },
    rewards: true,
  },
  {
    name: 'Arenas',
    stock: { [resource.gem]: 400 },
    classicArena: { battleLimit: 3, additionalInboxRefillsPerDay: 2 },
    tagArena: { additionalInboxRefillsPerDay: 1, maxGemRefillsPerReset: 2 },
    liveArena: { maxGemRefillsPerReset: 1 },
    rewards: true,
  },
  {
    name: 'Keys',
    demonLord: { disabledDifficulties: [0, 1, 2], useCumulativeDamage: false },
    doomTower: { silverTargets: [22500, 22600], secretRoomsEnabled: false },
    ironTwins: { purchaseSundayKeys: true },
    grimForest: { vendorGoldEnabled: false },
    cursedCity: { amiusEnabled: true },
    factionWars: 8,
  },
  {
    name: 'Energy',
    stock: { [resource.energy]: 2000 },
    quests: {},
    dungeons: { stages: [DRAGON, SPIDER], dailyEnergyLimit: 1200, energyReserve: 300 },
    rewards: true,
  },
  {
    name: 'Poor',
    stock: { [resource.energy]: 20, [resource.silver]: 30_000, [resource.gem]: 0 },
    quests: {},
    ironTwins: {},
    classicArena: { maxOpponentTeamPower: 90_000 },
    forge: { recipeIds: [37010], silverReserve: 20_000 },
    rewards: true,
  },
]

/** Saves a player's settings the way the window does. */
export async function equip(
  core: Pick<WindowlessCore, 'ask'>,
  identity: AccountIdentity,
  player: Player,
): Promise<void> {
  const { accountId } = identity
  const { quests, classicArena, tagArena, demonLord, factionWars, rewards = false } = player
  const enabled = { 'Demon Lord': demonLord !== undefined }
  await core.ask('saveRunOrder', accountId, { order: [...RUN_ORDER_AREAS], enabled })
  const switches = { dailyQuestsEnabled: quests !== undefined, arenaFarmingEnabled: classicArena !== undefined }
  await core.ask('saveDailyPolicy', identity, { ...dailyPolicyDefaults, ...switches, ...quests })
  await core.ask('saveClassicArenaSettings', accountId, { ...classicArenaDefaults, ...classicArena })
  const { enabled: _, ...tagRules } = tagArenaDefaults
  await core.ask('saveTagArenaSettings', accountId, { ...tagRules, ...tagArena })
  await core.ask('saveTagArenaSettings', accountId, { enabled: tagArena !== undefined })
  await core.ask('saveDemonLordPolicy', accountId, { ...demonLordDefaults, ...demonLord })

  const part = <T>(policy: Partial<T> | undefined) => ({ enabled: policy !== undefined, ...policy })
  const { doomTower, ironTwins, grimForest, cursedCity, liveArena, dungeons, forge } = player
  const progressionEnabled = doomTower !== undefined
  await core.ask('saveDoomTowerPolicy', accountId, { ...doomTowerDefaults, progressionEnabled, ...doomTower })
  await core.ask('saveIronTwinsSettings', accountId, { ...ironTwinsDefaults, ...part(ironTwins) })
  await core.ask('saveGrimForestPolicy', accountId, { ...grimForestDefaults, ...part(grimForest) })
  await core.ask('saveCursedCitySettings', accountId, part(cursedCity))
  await core.ask('saveLiveArenaSettings', accountId, part(liveArena))
  await core.ask('saveDungeonReplaySettings', accountId, part(dungeons))
  await core.ask('saveForgeSettings', accountId, part(forge))
  const rule = { difficultyId: AUTOMATIC, stageNumber: 0, dailyKeyLimit: factionWars ?? 1 } as const
  const crypts = CRYPTS.map(cryptId => ({ cryptId, ...rule }))
  await core.ask('saveFactionWarsSettings', accountId, { enabled: factionWars !== undefined, crypts })

  const optIn = { collectRewards: rewards }
  await core.ask('saveRewardCollectionSettings', accountId, optIn)
  await core.ask('saveGemMineSettings', accountId, optIn)
  for (const arena of ['classic', 'tag'] as const) await core.ask('saveArenaWeeklySettings', accountId, arena, optIn)
  const sections = { daily: rewards, weekly: rewards, monthly: rewards, advanced: rewards }
  await core.ask('saveQuestRewardsSettings', accountId, sections)
}
