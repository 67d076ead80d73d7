import { resource } from '../../app/shared/resources.ts'
import type { RunOrderArea } from '../../app/shared/run-order.ts'
import type { QuestRow } from '../../app/shared/snapshot/quests.ts'
import { openCrypts, unlockedPlaytime } from '../../simulator/game/account.ts'
import type { AccountRecord } from '../../simulator/test-game.ts'

/** Something that a day offers an account, by the game's own books. */
export interface Offer {
  area: RunOrderArea | 'Rewards'
  what: string
  /** How much of it was taken so far; grows all day. */
  taken(account: AccountRecord, now: number): number
  /** How much of it is there now. */
  left(account: AccountRecord, now: number): number
}

/** In the order in which the routine takes them, unless the operator chose another. */
export const offers: Offer[] = [
  {
    area: 'Daily quests',
    what: 'quests',
    taken: ({ quests }) => quests.filter(isOfTheDay).filter(isComplete).length,
    left: ({ quests }) => quests.filter(isOfTheDay).filter(quest => !isComplete(quest)).length,
  },
  payment('Demon Lord', 'keys', resource.demonLordKey),
  payment('Doom Tower', 'gold keys', resource.doomTowerGoldKey),
  payment('Doom Tower', 'silver keys', resource.doomTowerSilverKey),
  payment('Iron Twins', 'keys', resource.fortressKey),
  payment('Classic Arena', 'tokens', resource.classicToken),
  payment('Live Arena', 'tokens', resource.liveToken),
  payment('Tag Team Arena', 'tokens', resource.tagToken),
  payment('Dungeons & keeps', 'energy', resource.energy),
  payment('Grim Forest', 'energy', resource.distortedEnergy),
  payment('Cursed City (Sintranos)', 'keys', resource.cursedCityKey),
  {
    area: 'Faction Wars',
    what: 'keys',
    taken: ({ spent }, now) => sum(openCrypts(now).map(crypt => spent[crypt] ?? 0)),
    left: ({ stock }, now) => sum(openCrypts(now).map(crypt => stock[crypt] ?? 0)),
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
      quests.filter(quest => isComplete(quest) && !quest.PrizeGiven).length +
      Object.values(weeklyRewards).filter(amount => amount > 0).length,
  },
]

function payment(area: Offer['area'], what: string, type: number): Offer {
  return { area, what, taken: ({ spent }) => spent[type] ?? 0, left: ({ stock }) => stock[type] ?? 0 }
}

function isOfTheDay({ PeriodicQuestGroupId, CategoryId }: QuestRow): boolean {
  return PeriodicQuestGroupId === 1 || CategoryId === 16
}

function isComplete({ StateId }: QuestRow): boolean {
  return StateId === 30
}

function sum(amounts: number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0)
}
