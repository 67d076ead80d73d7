import { isDeepStrictEqual } from 'node:util'
import { resource } from '../../app/shared/resources.ts'
import { isRecord } from '../../app/shared/shape.ts'
import type { ArenaInboxItem, QuestRow, RosterHeroObservation } from '../../app/shared/snapshot/snapshot.ts'
import { DAY_MS, lastMidnight, MINUTE_MS, nextMidnight, stamp } from '../../app/shared/time.ts'
import { type CursedCity, createCursedCity, createGrimForest, type GrimForest } from './adventures.ts'
import { type ArenaPage, createOpponents } from './arena.ts'
import { type BackgroundBattles, fightOn } from './background.ts'
import { CAMPAIGN_ENERGY, winCampaignBattle } from './campaign.ts'
import { anyFamily, createChampions } from './champions.ts'
import { Chance } from './chance.ts'
import { createDemonLord, type DemonLord, periodStart } from './demon-lord.ts'
import { createDoomTower, type DoomTower, rotationOf } from './doom-tower.ts'
import { createLiveArena, followMatch, type LiveArena } from './live-arena.ts'
import { openQuests } from './quests.ts'
import { fillStock, Stock } from './stock.ts'

interface Gear {
  id: number
  /** Its stars. */
  rank: number
  rarity: string
  slot: string
}

/** One account of the game, all of it. Whatever happens to it is a function on this record. */
export interface Account {
  readonly id: number
  name: string
  level: number
  isLively: boolean
  /** Types of the Advanced quests that it has every day; those of the weekday unless given. */
  advancedQuests?: number[]
  /** The time until which everything here has happened. */
  livedUntil: number
  chance: Chance
  stock: Stock
  champions: RosterHeroObservation[]
  quests: QuestRow[]
  arenas: Record<'classic' | 'tag', ArenaPage>
  inbox: ArenaInboxItem[]
  playtimeCollected: number
  liveArena: LiveArena
  demonLord: DemonLord
  doomTower: DoomTower
  /** What the game fights by itself, or fought last. */
  background: BackgroundBattles | null
  grimForest: GrimForest
  cursedCity: CursedCity
  shards: { mystery: number; ancient: number }
  /** Brews with which the Tavern raises champions. */
  brews: number
  /** Gear from fights that nobody has looked at yet. */
  newGear: Gear[]
  nextGearId: number
  /** The Market stock that was bought last, by its revision. */
  marketBought: string | null
  /** What was taken of the stock that the player saw last: it doesn't come back when the engine is killed. */
  marketSold: { revision: string; mystery: number; ancient: number }
  gemMineEmptiedAt: number
  /** What the day offers once, until it is taken. */
  gifts: { loyalty: boolean; shop: number }
  /** What the arenas paid out for the last week and is not collected yet. */
  weeklyRewards: { classic: number; tag: number }
  /** How many battles it ever fought, by area. */
  battles: Record<number, number>
  /** Owned glyphs by their ids. */
  glyphs: Record<number, number>
  profile: { avatarId: number; frameId: number | null; featuredHeroId: number | null; skinId: number | null }
  nextBattleAt: number
}

/** The last playtime reward of a day unlocks after this time. */
export const PLAYTIME = 150 * MINUTE_MS
export const PLAYTIME_REWARDS = 10

/** Nine kinds of glyphs in six ranks. */
const GLYPHS = [0, 10, 20, 30, 40, 50, 60, 70, 80].flatMap(kind => [1, 2, 3, 4, 5, 6].map(rank => 7000 + kind + rank))
const ENERGY_REFILL = 100
const BATTLE_TIME = 20_000

interface AccountTraits {
  name: string
  level: number
  isLively: boolean
  champions: number
  advancedQuests?: number[]
}

/** An account as the game finds it at `now`, with the day's keys and quests still untouched. */
export function createAccount(id: number, traits: AccountTraits, now: number): Account {
  const chance = new Chance(id)
  const account: Account = {
    id,
    name: traits.name,
    level: traits.level,
    isLively: traits.isLively,
    ...(traits.advancedQuests && { advancedQuests: traits.advancedQuests }),
    livedUntil: now,
    chance,
    stock: new Stock(),
    champions: createChampions(chance, traits.champions),
    quests: [],
    arenas: {
      classic: { opponents: createOpponents(chance, 1), refreshedAt: 0 },
      tag: { opponents: createOpponents(chance, 3), refreshedAt: 0 },
    },
    inbox: [],
    liveArena: createLiveArena(),
    playtimeCollected: 0,
    demonLord: { ...createDemonLord(now), unclaimed: chance.happens(0.5) ? [5, 4] : [] },
    doomTower: createDoomTower(now),
    background: null,
    grimForest: createGrimForest(chance),
    cursedCity: createCursedCity(chance),
    shards: { mystery: chance.between(5, 60), ancient: chance.between(0, 9) },
    brews: chance.between(20, 200),
    newGear: [],
    nextGearId: 100_000,
    marketBought: null,
    marketSold: { revision: '', mystery: 0, ancient: 0 },
    gemMineEmptiedAt: now - chance.between(0, DAY_MS),
    gifts: { loyalty: true, shop: 0 },
    weeklyRewards: { classic: 1, tag: chance.between(20, 90) },
    battles: {},
    glyphs: Object.fromEntries(GLYPHS.map(glyph => [glyph, chance.between(0, 60)])),
    profile: createProfile(new Chance(id)),
    nextBattleAt: now,
  }
  fillStock(account.stock, chance, now)
  for (const difficulty of [1, 2] as const) account.doomTower.passed[difficulty].floors = chance.between(0, 120)
  beginDay(account, lastMidnight(now))
  return account
}

/** What the player chose to show; it does not depend on what the rest of the account came to. */
function createProfile(chance: Chance): Account['profile'] {
  return {
    avatarId: anyFamily(chance),
    frameId: chance.happens(0.7) ? chance.between(1, 40) : null,
    featuredHeroId: anyFamily(chance),
    skinId: chance.happens(0.2) ? chance.between(1, 90) : null,
  }
}

/** A second account in the same state, which then goes its own way. */
export function copyAccount(account: Account): Account {
  return { ...structuredClone(factsOf(account)), stock: account.stock.copy(), chance: account.chance.copy() }
}

function factsOf({ stock, chance, ...facts }: Account) {
  return facts
}

/**
 * Does to an account what was done to a copy of it since `before`, and nothing else: others were at work meanwhile.
 * What the copy paid is paid in addition.
 */
export function catchUp(account: Account, before: Account, copy: Account, now: number): void {
  account.stock.catchUp(before.stock, copy.stock, now)
  // Midnight may have put others in their place.
  const quests = account.quests.map(quest => {
    const rowOf = (one: Account) => one.quests.find(({ QuestId }) => QuestId === quest.QuestId)
    return withChanges(quest, rowOf(before), rowOf(copy))
  })
  // Of two battles that show late together, none is forgotten.
  const battles = { ...account.battles }
  for (const area of Object.keys(copy.battles).map(Number))
    battles[area] = (battles[area] ?? 0) + (copy.battles[area] ?? 0) - (before.battles[area] ?? 0)
  Object.assign(account, withChanges(factsOf(account), factsOf(before), factsOf(copy)), { quests, battles })
}

/** A value in which everything is replaced that differs between the two others. */
function withChanges(value: unknown, before: unknown, after: unknown): unknown {
  if (isDeepStrictEqual(before, after)) return value
  if (isRecord(value) && isRecord(before) && isRecord(after)) {
    const changes = Object.entries(after).map(([name, part]) => [name, withChanges(value[name], before[name], part)])
    return { ...value, ...Object.fromEntries(changes) }
  }
  const isSameList = Array.isArray(after) && sizeOf(value) === after.length && sizeOf(before) === after.length
  if (!isSameList) return after
  return after.map((part, index) => withChanges((value as unknown[])[index], (before as unknown[])[index], part))
}

function sizeOf(value: unknown): number | null {
  return Array.isArray(value) ? value.length : null
}

/** Lets time pass for an account: everything that comes by itself comes now. */
export function liveUntil(account: Account, now: number): void {
  for (let midnight = nextMidnight(account.livedUntil); midnight <= now; midnight += DAY_MS) beginDay(account, midnight)
  account.stock.growUntil(now)
  if (periodStart(now) !== account.demonLord.periodStart) account.demonLord = createDemonLord(now, account.demonLord)
  if (rotationOf(now) !== account.doomTower.rotation) account.doomTower = createDoomTower(now)
  account.inbox = account.inbox.filter(item => Date.parse(item.ExpiresUtc) > now)
  fightOn(account, now)
  followMatch(account, now)
  if (account.isLively) play(account, now)
  account.livedUntil = now
}

/** What midnight brings: the day's keys, new quests and a gift in the inbox. */
function beginDay(account: Account, midnight: number): void {
  const { stock, chance } = account
  stock.set(resource.doomTowerGoldKey, 10, midnight)
  stock.set(resource.doomTowerSilverKey, 10, midnight)
  stock.set(resource.fortressKey, 6, midnight)
  stock.set(resource.cursedCityKey, 8, midnight)
  stock.set(resource.distortedEnergy, 20, midnight)
  for (const crypt of openCrypts(midnight)) stock.set(crypt, 12, midnight)
  account.quests = openQuests(account.quests, midnight, account.advancedQuests)
  account.playtimeCollected = 0
  account.gifts = { loyalty: true, shop: 2 }
  Object.assign(account.liveArena, { battles: 0, victories: 0, refillTaken: false, rewards: [] })
  if (new Date(midnight).getUTCDay() === 1) account.weeklyRewards = { classic: 1, tag: chance.between(20, 90) }
  account.inbox.push({
    ItemId: midnight / DAY_MS,
    ResourceTypeId: chance.oneOf([resource.classicToken, resource.tagToken, resource.liveToken]),
    Tokens: chance.oneOf([5, 10]),
    ExpiresUtc: stamp(midnight + 3 * DAY_MS),
  })
}

/** The crypts that are open on the day of `now`, by the type of their keys: five of fifteen, in turn. */
export function openCrypts(now: number): number[] {
  const first = (lastMidnight(now) / DAY_MS) % 3
  return Array.from({ length: 16 }, (_, index) => 501 + index).filter(
    (crypt, index) => crypt !== 504 && index % 3 === first,
  )
}

const RARITIES = ['Uncommon', 'Rare', 'Epic', 'Legendary']
const SLOTS = ['Weapon', 'Helmet', 'Shield', 'Gauntlets', 'Chestplate', 'Boots', 'Ring', 'Amulet', 'Banner']

/** A piece of gear as a fight leaves it behind. */
export function findGear(account: Account): Gear {
  const { chance } = account
  return {
    id: account.nextGearId++,
    rank: chance.between(3, 6),
    rarity: chance.oneOf(RARITIES),
    slot: chance.oneOf(SLOTS),
  }
}

/** How many playtime rewards of the day have come within reach. */
export function unlockedPlaytime(now: number): number {
  return Math.min(PLAYTIME_REWARDS, Math.floor((now - lastMidnight(now)) / (PLAYTIME / PLAYTIME_REWARDS)))
}

/** What the owner of a lively account does: fight while there is energy, and take every playtime reward. */
function play(account: Account, now: number): void {
  for (; account.nextBattleAt <= now; account.nextBattleAt += BATTLE_TIME) winBattle(account, now)
  account.playtimeCollected = unlockedPlaytime(now)
}

/** One campaign battle by hand. An owner who plays that much never runs out of refills. */
function winBattle(account: Account, now: number): void {
  const { stock } = account
  if (stock.amount(resource.energy) < CAMPAIGN_ENERGY) stock.gain(resource.energy, ENERGY_REFILL, now)
  winCampaignBattle(account, now)
}
