import type { Scenario } from '../../../simulator/scenario.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { LiveArenaStepName } from '../../shared/live-arena-step.ts'
import { resource } from '../../shared/resources.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { type DailyPolicy, dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { demonLordDefaults } from '../../shared/settings/demon-lord.ts'
import { doomTowerDefaults } from '../../shared/settings/doom-tower.ts'
import { AUTOMATIC } from '../../shared/settings/faction-wars.ts'
import { projectPolicy, tagArenaDefaults } from '../../shared/settings/tag-arena.ts'
import type { SettingsStores } from '../settings/stores.ts'

type ScenarioAccount = Scenario['accounts'][string]

/** One way to pay for something in a game. */
export interface Payment {
  what: string
  action: ActionName
  /** The step of the Live Arena that pays. */
  step?: LiveArenaStepName
  accessoryUpgrade?: true
  /** The operator starts it from the window, while the routine would do the same by this action. */
  routineAction?: ActionName
  /** What the account has at first. */
  stock?: Record<number, number>
  begins?: ScenarioAccount['begins']
  /** The Advanced quests that it has every day, by their type. */
  quests?: number[]
  screens?: string[]
  /** So many runs of the action come before the one that is looked at. */
  before?: number
  /** Once it is paid, the day has no more of it. */
  isDaily?: true
  /** Nor has it when the engine died before it paid. */
  isTriedOnce?: true
  /** A sample shows nothing of it but what it has taken. By that the next run goes, too. */
  isOnlyPrice?: true
  /** Saves what the operator wants. */
  save(settings: SettingsStores, accountId: number): void
}

const quests =
  (policy: Partial<DailyPolicy> = {}): Payment['save'] =>
  ({ dailyPolicy }, id) =>
    dailyPolicy.save(id, { ...dailyPolicyDefaults, dailyQuestsEnabled: true, ...policy })

const demonLord =
  (useCumulativeDamage: boolean): Payment['save'] =>
  ({ runOrder, demonLord }, id) => {
    const { order } = runOrder.settings(id)
    runOrder.save(id, { order, enabled: { 'Demon Lord': true } })
    demonLord.save(id, { ...demonLordDefaults, useCumulativeDamage })
  }

const classicArena =
  (rules: Partial<typeof classicArenaDefaults>): Payment['save'] =>
  ({ dailyPolicy, classicArena }, id) => {
    dailyPolicy.save(id, { ...dailyPolicyDefaults, arenaFarmingEnabled: true })
    classicArena.save(id, { ...classicArenaDefaults, battleLimit: 1, ...rules })
  }

const tagArena =
  (rules: Partial<typeof tagArenaDefaults>): Payment['save'] =>
  ({ tagArena }, id) => {
    tagArena.update(id, { ...projectPolicy(tagArenaDefaults), useExpiringInboxRefills: false, ...rules })
    tagArena.update(id, { enabled: true })
  }

const doomTower =
  (policy: Partial<typeof doomTowerDefaults>): Payment['save'] =>
  ({ doomTower }, id) =>
    doomTower.save(id, {
      ...doomTowerDefaults,
      progressionEnabled: true,
      silverEnabled: false,
      secretRoomsEnabled: false,
      ...policy,
    })

const refills = (type: number): Payment['begins'] => ({
  inbox: [1, 2].map(ItemId => ({
    ItemId,
    ResourceTypeId: type,
    Tokens: 5,
    ExpiresUtc: '2026-06-30T00:00:00.0000000Z',
  })),
})

const chestsTaken: Payment['begins'] = { demonLord: { unclaimed: [] } }
const floors = (floors: number): Payment['begins'] => ({
  doomTower: { passed: { 1: { floors, rooms: {} }, 2: { floors, rooms: {} } } },
})

export const payments: Payment[] = [
  {
    what: 'a key of the Demon Lord for one difficulty',
    action: 'demon-lord-daily',
    stock: { [resource.demonLordKey]: 2 },
    begins: chestsTaken,
    save: demonLord(false),
  },
  {
    what: 'a key of the Demon Lord after the first',
    action: 'demon-lord-daily',
    stock: { [resource.demonLordKey]: 3 },
    begins: chestsTaken,
    before: 1,
    save: demonLord(false),
  },
  {
    what: 'a key of the Demon Lord whose damage adds up',
    action: 'demon-lord-daily',
    stock: { [resource.demonLordKey]: 3 },
    begins: chestsTaken,
    save: demonLord(true),
  },
  {
    what: 'a second key of the Demon Lord whose damage adds up',
    action: 'demon-lord-daily',
    stock: { [resource.demonLordKey]: 4 },
    begins: chestsTaken,
    before: 1,
    save: demonLord(true),
  },
  {
    what: 'a key of the Demon Lord, from the window',
    action: 'demon-lord-fight',
    routineAction: 'demon-lord-daily',
    stock: { [resource.demonLordKey]: 2 },
    begins: chestsTaken,
    save: demonLord(false),
  },
  {
    what: 'the keys of the Iron Twins',
    action: 'iron-twins',
    stock: { [resource.energy]: 1000, [resource.gem]: 1000 },
    isDaily: true,
    save: ({ ironTwins }, id) => ironTwins.save(id, { enabled: true, purchaseSundayKeys: true }),
  },
  { what: 'energy for the Campaign quest', action: 'campaign-daily', isDaily: true, save: quests() },
  {
    what: 'a token of the Classic Arena',
    action: 'classic-arena-farm',
    stock: { [resource.classicToken]: 5 },
    isOnlyPrice: true,
    save: classicArena({}),
  },
  {
    what: 'a refill of the Classic Arena from the inbox',
    action: 'classic-arena-farm',
    stock: { [resource.classicToken]: 0 },
    begins: refills(resource.classicToken),
    save: classicArena({ additionalInboxRefillsPerDay: 2 }),
  },
  {
    what: 'a refill of the Classic Arena after its last token',
    action: 'classic-arena-farm',
    stock: { [resource.classicToken]: 1 },
    begins: refills(resource.classicToken),
    save: classicArena({ battleLimit: 0, additionalInboxRefillsPerDay: 2 }),
  },
  {
    what: 'a token of the Tag Team Arena',
    action: 'tag-arena-farm',
    stock: { [resource.tagToken]: 5 },
    isOnlyPrice: true,
    save: tagArena({}),
  },
  {
    what: 'gems for a refill of the Tag Team Arena',
    action: 'tag-arena-farm',
    stock: { [resource.tagToken]: 0, [resource.gem]: 1000 },
    save: tagArena({ maxGemRefillsPerReset: 2 }),
  },
  {
    what: 'a refill of the Tag Team Arena from the inbox',
    action: 'tag-arena-farm',
    stock: { [resource.tagToken]: 0 },
    begins: refills(resource.tagToken),
    save: tagArena({ additionalInboxRefillsPerDay: 2 }),
  },
  {
    what: 'gems for a refill of the Live Arena',
    action: 'live-arena-match',
    step: 'buy-shop-refill',
    stock: { [resource.liveToken]: 0, [resource.gem]: 1000 },
    begins: { inbox: [] },
    save: ({ liveArena }, id) => liveArena.update(id, { enabled: true, maxGemRefillsPerReset: 2 }),
  },
  {
    what: 'a refill of the Live Arena from the inbox',
    action: 'live-arena-match',
    step: 'claim-inbox-refill',
    stock: { [resource.liveToken]: 0 },
    begins: refills(resource.liveToken),
    save: ({ liveArena }, id) => liveArena.update(id, { enabled: true, additionalInboxRefillsPerDay: 2 }),
  },
  { what: 'brews of the Tavern', action: 'tavern-upgrade', isDaily: true, save: quests() },
  { what: 'silver for artifacts', action: 'artifact-upgrade', isDaily: true, save: quests() },
  {
    what: 'silver for accessories',
    action: 'artifact-upgrade',
    accessoryUpgrade: true,
    quests: [6],
    isDaily: true,
    save: quests(),
  },
  { what: 'shards for champions', action: 'summon-champions', isDaily: true, save: quests() },
  { what: 'silver for shards of the Market', action: 'market-shards', isDaily: true, save: quests() },
  {
    what: 'silver for the ascension of gear',
    action: 'gear-ascension',
    quests: [6],
    isDaily: true,
    save: quests({ gearAscensionEnabled: true }),
  },
  {
    what: 'a Glyph',
    action: 'glyph-apply',
    quests: [4],
    save: quests({ glyphEnabled: true, glyphPolicy: { gearLevel: 0, materialIds: [7001, 7002, 7003] } }),
  },
  {
    what: 'a gold key for a boss of the Doom Tower',
    action: 'doom-tower-progression',
    begins: floors(9),
    save: doomTower({}),
  },
  {
    what: 'gold keys for waves of the Doom Tower',
    action: 'doom-tower-progression',
    begins: floors(10),
    save: doomTower({}),
  },
  {
    what: 'a gold key for a boss of the Doom Tower, from the window',
    action: 'doom-tower-block',
    routineAction: 'doom-tower-progression',
    begins: floors(9),
    save: doomTower({}),
  },
  {
    what: 'a silver key for a secret room',
    action: 'doom-tower-secret-room',
    begins: floors(25),
    quests: [6],
    isDaily: true,
    isTriedOnce: true,
    stock: { [resource.doomTowerGoldKey]: 0 },
    save: doomTower({ secretRoomsEnabled: true }),
  },
  {
    what: 'silver keys for a boss that was beaten',
    action: 'doom-tower-silver',
    begins: floors(40),
    isDaily: true,
    stock: { [resource.doomTowerGoldKey]: 0 },
    save: doomTower({ silverEnabled: true }),
  },
  {
    what: 'energy of the Grim Forest',
    action: 'grim-forest-daily',
    screens: ['FoggyForestMapContext', 'FoggyForestHUDContext'],
    isOnlyPrice: true,
    save: ({ grimForest }, id) => grimForest.save(id, { ...grimForest.settings(id), enabled: true }),
  },
  {
    what: 'coins for the vendor of the Grim Forest',
    action: 'grim-forest-daily',
    stock: { 10101: 40 },
    screens: ['FoggyForestMapContext', 'FoggyForestHUDContext'],
    isOnlyPrice: true,
    save: ({ grimForest }, id) => grimForest.save(id, { ...grimForest.settings(id), enabled: true }),
  },
  {
    what: 'a key of the Cursed City',
    action: 'cursed-city-daily',
    isOnlyPrice: true,
    save: ({ cursedCity }, id) => cursedCity.update(id, { enabled: true }),
  },
  {
    what: 'keys of a crypt',
    action: 'faction-wars-daily',
    isOnlyPrice: true,
    save: ({ factionWars }, id) =>
      factionWars.update(id, {
        enabled: true,
        crypts: [501, 502, 503].map(cryptId => ({
          cryptId,
          difficultyId: AUTOMATIC,
          stageNumber: 0,
          dailyKeyLimit: 12,
        })),
      }),
  },
  {
    // With more of it, the next battle would only be another one that the operator wants.
    what: 'energy near the reserve for a dungeon',
    action: 'dungeon-replay',
    stock: { [resource.energy]: 400, [resource.fortressKey]: 1 },
    isOnlyPrice: true,
    save: ({ dungeonReplay }, id) =>
      dungeonReplay.update(id, {
        enabled: true,
        stages: [{ regionId: 206, difficultyId: 9, stageNumber: 20 }],
        dailyEnergyLimit: 200,
        energyReserve: 301,
      }),
  },
  {
    what: 'ingredients for a potion',
    action: 'dungeon-replay',
    stock: { 101: 400 },
    quests: [6],
    isDaily: true,
    save: ({ dungeonReplay }, id) =>
      dungeonReplay.update(id, {
        enabled: true,
        potionMix: { outputId: 102, ingredientReserve: 0, silverReserve: 0 },
      }),
  },
  {
    what: 'materials for a relic',
    action: 'forge-craft',
    stock: { 4100: 400 },
    quests: [7],
    isDaily: true,
    save: ({ forge }, id) =>
      forge.update(id, { enabled: true, relicSlots: [4100, 4100, 4100, 4100], dailyAttempts: 3 }),
  },
  {
    what: 'materials for a relic after an artifact',
    action: 'forge-craft',
    stock: { 601: 400, 4100: 400 },
    quests: [7],
    before: 1,
    isDaily: true,
    save: ({ forge }, id) =>
      forge.update(id, {
        enabled: true,
        recipeIds: [37_010, 38_010],
        relicSlots: [4100, 4100, 4100, 4100],
        dailyAttempts: 4,
        charmId: 8001,
      }),
  },
  {
    what: 'materials for an artifact',
    action: 'forge-craft',
    stock: { 601: 400 },
    quests: [7],
    isDaily: true,
    save: ({ forge }, id) =>
      forge.update(id, { enabled: true, recipeIds: [37_010, 38_010], dailyAttempts: 3, charmId: 8001 }),
  },
]
