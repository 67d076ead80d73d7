import { resource } from '../../app/shared/resources.ts'
import type { RunOrderArea } from '../../app/shared/run-order.ts'
import { HARD } from '../../app/shared/settings/difficulty.ts'
import type { QuestRow } from '../../app/shared/snapshot/quests.ts'
import { HOUR_MS } from '../../app/shared/time.ts'
import { openCrypts, unlockedPlaytime } from '../../simulator/game/account.ts'
import { FREE_REFRESH_EVERY } from '../../simulator/game/arena.ts'
import { CAMPAIGN_ENERGY, CAMPAIGN_QUESTS } from '../../simulator/game/campaign.ts'
import { DIFFICULTIES, topChestDamage } from '../../simulator/game/demon-lord.ts'
import { nextFloors, repeatableBoss } from '../../simulator/game/doom-tower.ts'
import { isRankedOpen } from '../../simulator/game/live-arena.ts'
import { marketStock, SHARD_PRICES } from '../../simulator/game/market.ts'
import type { AccountRecord } from '../../simulator/test-game.ts'
import type { Settings } from './settings.ts'

/** An account as the game knows it at some time of the day. */
interface Moment {
  now: number
  account: AccountRecord
  /** The same when the day of the game began for it. */
  morning: AccountRecord
  settings: Settings
}

/** Something that a day offers, by the game's own books. */
export interface Offer {
  area: RunOrderArea | 'Rewards'
  what: string
  /** How much of it was taken since the account was made. */
  taken(account: AccountRecord, now: number): number
  /** How much of it is there now. */
  left(account: AccountRecord, now: number): number
  /** Whether the operator wants it, and the account can have some of it now. */
  isPossible(moment: Moment): boolean
}

export const offers: Offer[] = [
  {
    area: 'Daily quests',
    what: 'quests',
    taken: ({ quests }) => quests.filter(isOfTheDay).filter(isComplete).length,
    left: ({ quests }) => quests.filter(isOfTheDay).filter(quest => !isComplete(quest)).length,
    isPossible: moment => moment.settings.daily.dailyQuestsEnabled && moment.account.quests.some(canWork(moment)),
  },
  payment('Demon Lord', 'keys', resource.demonLordKey, ({ account, settings, now }) => {
    const { difficultyOrder, disabledDifficulties, useCumulativeDamage } = settings.demonLord
    const { attacks, periodStart } = account.demonLord
    const isDone = (difficulty: number) =>
      (attacks[difficulty]?.GivenDamage ?? 0) >= (useCumulativeDamage ? topChestDamage(difficulty) : 1)
    const isOpen = (difficulty: number) =>
      DIFFICULTIES.includes(difficulty) && !disabledDifficulties.includes(difficulty) && !isDone(difficulty)
    return (
      settings.runOrder.enabled['Demon Lord'] === true && now >= periodStart + HOUR_MS && difficultyOrder.some(isOpen)
    )
  }),
  payment('Doom Tower', 'gold keys', resource.doomTowerGoldKey, ({ account, settings }) => {
    return settings.doomTower.progressionEnabled && nextFloors(account.doomTower) !== null
  }),
  payment('Doom Tower', 'silver keys', resource.doomTowerSilverKey, ({ account, settings }) => {
    const { progressionEnabled, silverEnabled, silverTargets } = settings.doomTower
    const boss = silverTargets && repeatableBoss(account.doomTower, silverTargets)
    const hasPair = (account.stock[resource.doomTowerSilverKey] ?? 0) >= 2
    return progressionEnabled && silverEnabled && hasPair && boss?.difficulty === HARD
  }),
  payment('Iron Twins', 'keys', resource.fortressKey, ({ account: { stock }, settings }) => {
    return settings.ironTwins.enabled && (stock[resource.energy] ?? 0) >= 20 * (stock[resource.fortressKey] ?? 0)
  }),
  payment('Classic Arena', 'tokens', resource.classicToken, ({ account, settings, now }) => {
    const { opponents, refreshedAt } = account.arenas.classic
    const most = settings.classicArena?.maxOpponentTeamPower ?? 0
    const hasOpponent = opponents.some(({ Status, TeamPower }) => Status === 0 && TeamPower <= most)
    return settings.daily.arenaFarmingEnabled && (hasOpponent || hasNewPage(refreshedAt, now))
  }),
  payment('Live Arena', 'tokens', resource.liveToken, ({ settings, now }) => {
    return settings.liveArena.enabled && isRankedOpen(now)
  }),
  payment('Tag Team Arena', 'tokens', resource.tagToken, ({ account, settings, now }) => {
    const { opponents, refreshedAt } = account.arenas.tag
    const most = settings.tagArena.maxOpponentTeamPower
    const hasOpponent = opponents.some(({ Status, TeamsPower }) => Status === 0 && TeamsPower <= most)
    return settings.tagArena.enabled && (hasOpponent || hasNewPage(refreshedAt, now))
  }),
  payment('Dungeons & keeps', 'energy', resource.energy, ({ account, morning, settings }) => {
    const { enabled, stages, energyReserve, dailyEnergyLimit } = settings.dungeons
    const isSpared = (account.stock[resource.energy] ?? 0) >= energyReserve + DUNGEON_ENERGY
    const fought = (account.battles[DUNGEONS] ?? 0) - (morning.battles[DUNGEONS] ?? 0)
    return enabled && stages.length > 0 && isSpared && (fought + 1) * DUNGEON_ENERGY <= dailyEnergyLimit
  }),
  payment('Grim Forest', 'energy', resource.distortedEnergy, ({ settings }) => settings.grimForest.enabled),
  payment('Cursed City (Sintranos)', 'keys', resource.cursedCityKey, ({ account, settings }) => {
    return settings.cursedCity.enabled && account.cursedCity.difficulties.some(({ cleared }) => cleared < CITY_STAGES)
  }),
  {
    area: 'Faction Wars',
    what: 'keys',
    taken: ({ spent }, now) => sum(openCrypts(now).map(crypt => spent[crypt] ?? 0)),
    left: ({ stock }, now) => sum(openCrypts(now).map(crypt => stock[crypt] ?? 0)),
    isPossible: ({ account, morning, settings, now }) =>
      settings.factionWars.enabled &&
      settings.factionWars.crypts.some(({ cryptId, dailyKeyLimit }) => {
        const spent = (account.spent[cryptId] ?? 0) - (morning.spent[cryptId] ?? 0)
        const hasKeys = (account.stock[cryptId] ?? 0) >= CRYPT_KEYS && spent + CRYPT_KEYS <= dailyKeyLimit
        return hasKeys && openCrypts(now).includes(cryptId)
      }),
  },
  {
    area: 'Rewards',
    what: 'rewards',
    taken: ({ quests, gifts, playtimeCollected }) =>
      playtimeCollected + (gifts.loyalty ? 0 : 1) + quests.filter(quest => quest.PrizeGiven).length,
    left: ({ quests, gifts, playtimeCollected, weeklyRewards }, now) =>
      unlockedPlaytime(now) -
      playtimeCollected +
      (gifts.loyalty ? 1 : 0) +
      gifts.shop +
      quests.filter(quest => hasSection(quest) && isComplete(quest) && !quest.PrizeGiven).length +
      Object.values(weeklyRewards).filter(amount => amount > 0).length,
    isPossible: ({ account: { quests, gifts }, settings: { questRewards, shopRewards } }) =>
      gifts.loyalty ||
      (shopRewards.collectRewards && gifts.shop > 0) ||
      (questRewards.daily && quests.some(quest => isOfTheDay(quest) && isComplete(quest) && !quest.PrizeGiven)),
  },
]

/** The number by which quests know them. */
export const DUNGEONS = 2
export const DUNGEON_ENERGY = 16
const CITY_STAGES = 101
const CRYPT_KEYS = 4

/** Something that is paid for in a currency of its own. */
function payment(area: Offer['area'], what: string, type: number, isOpen: Offer['isPossible']): Offer {
  return {
    area,
    what,
    taken: ({ spent }) => spent[type] ?? 0,
    left: ({ stock }) => stock[type] ?? 0,
    isPossible: moment => (moment.account.stock[type] ?? 0) > 0 && isOpen(moment),
  }
}

/** An arena page without a weak opponent is given up for a new one, but not as soon as there could be one. */
function hasNewPage(refreshedAt: number, now: number): boolean {
  return now - refreshedAt > 3 * FREE_REFRESH_EVERY
}

/** What the quests of the day take; the others are done along the way. */
function canWork({ account, now }: Moment): (quest: QuestRow) => boolean {
  const { stock, shards, brews, marketBought } = account
  const silver = stock[resource.silver] ?? 0
  const isAffordable: Record<number, () => boolean> = {
    110000: () => shards.mystery > 0,
    110003: () => brews > 0,
    110200: () => marketBought !== marketStock(now).revision && silver >= SHARD_PRICES.mystery,
    110203: () => silver >= 12_000,
  }
  return quest => {
    const { CurrentPoints, NeedCollectPoints } = quest.Objectives[0] ?? {}
    const battles = (NeedCollectPoints ?? 0) - (CurrentPoints ?? 0)
    if (isComplete(quest)) return false
    if (CAMPAIGN_QUESTS.includes(quest.PrototypeId)) return (stock[resource.energy] ?? 0) >= battles * CAMPAIGN_ENERGY
    return isAffordable[quest.PrototypeId]?.() ?? false
  }
}

function isOfTheDay({ PeriodicQuestGroupId, CategoryId }: QuestRow): boolean {
  return PeriodicQuestGroupId === 1 || CategoryId === 16
}

/** Other quests give their rewards elsewhere. */
function hasSection({ PeriodicQuestGroupId, CategoryId }: QuestRow): boolean {
  return PeriodicQuestGroupId !== null || CategoryId === 16
}

function isComplete({ StateId }: QuestRow): boolean {
  return StateId === 30
}

function sum(amounts: number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0)
}
