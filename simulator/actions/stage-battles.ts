/*
 * Fights and mixes by the rules that the player has saved, one piece of work per action. An action
 * first closes a result left open by an earlier engine, then reads its policy, chooses a stage and
 * fights. The ledger gets an open row before the battle and a completed one after it; stock and
 * quests are booked once the battle is over. Today's ledger rows are also what the daily limits
 * are reckoned from, so their day, stage and price must stay correct.
 */
import { randomUUID } from 'node:crypto'
import { POTION_QUEST_PROTOTYPE } from '../../app/shared/quests/advanced-quests.ts'
import { resource } from '../../app/shared/resources.ts'
import { cursedCityDefaults } from '../../app/shared/settings/cursed-city.ts'
import {
  type DungeonReplayPolicy,
  dungeonReplayDefaults,
  type PotionMix,
} from '../../app/shared/settings/dungeon-replay.ts'
import { type FactionWarsPolicy, factionWarsDefaults } from '../../app/shared/settings/faction-wars.ts'
import { ticksAt } from '../../app/shared/tick-counts.ts'
import { lastMidnight } from '../../app/shared/time.ts'
import { openCrypts } from '../game/account.ts'
import { battle, countDeed, doing, isOpen, spend } from '../game/deeds.ts'
import { NothingDone, type Run } from './run.ts'

const CURSED_CITY = 10
const STAGES = 101
const ECLIPSE_KEYS = 3
/** Each so many cleared stages yield one of them. */
const STAGES_PER_ECLIPSE_KEY = 30

/** Clears the next stage of the Cursed City, or beats Amius once three keys have opened his tower. */
export async function advanceInCity(run: Run): Promise<void> {
  const { account } = run
  run.closeResult()
  const { preferredDifficulty, amiusEnabled } = run.policy(
    'CORVA_CURSED_CITY_ROOT',
    'settings.json',
    cursedCityDefaults,
  )
  // The preferred difficulty comes first and the other stays as a fallback, so the city goes on
  // when the first has no stage left.
  const order = preferredDifficulty === 2 ? [1, 0] : [0, 1]
  const places = order.flatMap(index => account.cursedCity.difficulties[index] ?? [])
  const throne = places.find(({ eclipseKeys, amiusCleared }) => eclipseKeys === ECLIPSE_KEYS && !amiusCleared)
  const place = places.find(({ cleared }) => cleared < STAGES)
  // Amius goes before any further stage. This fight takes no city key and writes no attempt, so it
  // is possible with an empty stock.
  if (amiusEnabled && throne) {
    await run.fight()
    throne.amiusCleared = true
    return run.print('cursed-city: status=advanced Beat Amius.')
  }
  if (!place || account.stock.amount(resource.cursedCityKey) < 1)
    return run.print('cursed-city: status=noop Nothing can be cleared now.')
  const attempts = run.ledger<object[]>('CORVA_CURSED_CITY_ROOT', 'attempts.json', [])
  const attempt = { defeats: 0, skipped: false, dismissRequested: false, awaitingQuestCredit: false, clearQuest: null }
  // Written before the battle so that an unfinished one leaves a trace: once the engine is gone,
  // run.file gives null, and the row stays pending.
  attempts.change(rows => void rows.push({ ...attempt, pending: true, finishId: null }))
  await run.fight()
  // The battle goes on when the engine is ended during it, so the key and the stage are booked
  // even then.
  spend(account, resource.cursedCityKey, 1, run.now)
  place.cleared++
  // Reckoned anew from the cleared stages, not added up: 59 give one key, 60 give two, and from 90
  // on it stays at three.
  place.eclipseKeys = Math.min(ECLIPSE_KEYS, Math.floor(place.cleared / STAGES_PER_ECLIPSE_KEY))
  countDeed(account, battle(CURSED_CITY, true), 1, run.now)
  // Replaces the last row, which is the pending one only as long as nothing else is appended
  // during the battle.
  attempts.change(rows => void rows.splice(-1, 1, { ...attempt, pending: false, finishId: randomUUID() }))
  run.print(`cursed-city: status=advanced Cleared stage ${place.cleared}.`)
}

const FACTION_WARS = 5
/** What a battle in a crypt costs. */
const CRYPT_KEYS = 4
const LAST_STAGE = 21

interface ReplayedBattle {
  /** The game's instant of the midnight before. */
  day: string
  startRequested: boolean
  baseline: { accountId: number }
  target: { stage: { stageId: number } }
  /**
   * Null from the start of the battle until its end has been recorded.
   */
  finish: { battleId: string; stageId: number; resultType: number; result: number } | null
  /** How the battle is marked as read back, in the crypts and in the dungeons. */
  settlement?: object
  settled?: boolean
  keys?: number
  energy?: number
}

function replayLedger(run: Run, folder: string) {
  return run.ledger<ReplayedBattle[]>(folder, 'battle.json', [])
}

/** Repeats a stage; the ledger knows of it before it begins. */
async function replay(
  run: Run,
  folder: string,
  stageId: number,
  price: Pick<ReplayedBattle, 'keys' | 'energy'>,
): Promise<void> {
  // The day is fixed at the start, so a battle that runs over midnight counts towards the limit of
  // the day on which it began.
  const row: ReplayedBattle = {
    day: today(run),
    startRequested: true,
    baseline: { accountId: run.account.id },
    target: { stage: { stageId } },
    finish: null,
    ...price,
  }
  replayLedger(run, folder).change(rows => void rows.push(row))
  await run.fight()
  const finish = { battleId: randomUUID(), stageId, resultType: 1, result: 1 }
  // Completes the last row and keeps its day and price. Taking the price from the stock is left to
  // the caller, so the two must name the same amount.
  replayLedger(run, folder).change(rows => void rows.splice(-1, 1, { ...row, finish, settlement: {}, settled: true }))
}

/**
 * Rows hold this same text as their day, so comparing it is enough to find today's battles.
 */
function today({ now }: Run): string {
  return String(ticksAt(lastMidnight(now)))
}

/** Fights one battle in the first open crypt for which the player has a rule and keys. */
export async function fightInCrypts(run: Run): Promise<void> {
  const { account } = run
  run.closeResult()
  const folder = 'CORVA_FACTION_WARS_ROOT'
  const { crypts } = run.policy<FactionWarsPolicy>(folder, 'settings.json', factionWarsDefaults)
  // Sums the keys of today's battles in one crypt from the ledger; the stock can't tell them apart
  // from keys spent on other days.
  const spent = (cryptId: number) => {
    const battles = replayLedger(run, folder).read()
    const ofToday = battles.filter(({ day, target }) => day === today(run) && cryptOf(target.stage.stageId) === cryptId)
    return ofToday.reduce((sum, { keys = 0 }) => sum + keys, 0)
  }
  const rule = crypts.find(({ cryptId, dailyKeyLimit }) => {
    // Both the stock and the limit must bear a whole battle. With a limit of 9, 4 spent keys allow
    // another one because 8 fits, but 8 spent keys don't.
    const hasKeys = account.stock.amount(cryptId) >= CRYPT_KEYS && spent(cryptId) + CRYPT_KEYS <= dailyKeyLimit
    return hasKeys && openCrypts(run.now).includes(cryptId)
  })
  if (!rule) throw new NothingDone('FACTION_WARS_NO_CRYPT', 'No open crypt has a rule and keys.')
  // A rule with stage 0 means the last stage, which is why this is || and not ??.
  const stageNumber = rule.stageNumber || LAST_STAGE
  // The stage id joins both numbers: 601 and 21 give 601021, from which cryptOf gets 601 back.
  await replay(run, folder, 1000 * rule.cryptId + stageNumber, { keys: CRYPT_KEYS })
  spend(account, rule.cryptId, CRYPT_KEYS, run.now)
  countDeed(account, battle(FACTION_WARS, true), 1, run.now)
  countDeed(account, { Class: 'QuestCompletionByLoot', AreaTypeId: FACTION_WARS }, 10, run.now)
  run.print(`faction-wars: status=settled crypt=${rule.cryptId} stage=${stageNumber} keys=${CRYPT_KEYS} result=win`)
}

/**
 * Undoes the joining, which works as long as stage numbers stay below 1000.
 */
function cryptOf(stageId: number): number {
  return Math.floor(stageId / 1000)
}

const DUNGEONS = 2
const DUNGEON_ENERGY = 16
const POTION_INGREDIENTS = 10
const MIXING = 22

/** Mixes the potion that a quest asks for; else repeats a dungeon, as far as the rules spare energy for it. */
export async function replayDungeon(run: Run): Promise<void> {
  const { account } = run
  run.closeResult()
  const folder = 'CORVA_DUNGEON_REPLAY_ROOT'
  const policy = run.policy<DungeonReplayPolicy>(folder, 'settings.json', dungeonReplayDefaults)
  // A mixed potion is the whole action; the dungeon waits for the next one.
  if (policy.potionMix && (await mixPotion(run, policy.potionMix))) return
  const battles = replayLedger(run, folder)
    .read()
    .filter(({ day }) => day === today(run))
  const spent = battles.reduce((sum, { energy = 0 }) => sum + energy, 0)
  // Today's battles turn the wheel: with two stages, the counts 0, 1 and 2 choose the first, the
  // second and the first again. Math.max keeps an empty list from dividing by zero, and the
  // missing stage is then refused below.
  const stage = policy.stages[battles.length % Math.max(1, policy.stages.length)]
  // The reserve must be left after the battle. With 100 energy and a reserve of 80, one battle
  // leaves 84, and a second would leave 68 and is refused.
  const isSpared = account.stock.amount(resource.energy) - DUNGEON_ENERGY >= policy.energyReserve
  if (!stage || !isSpared || spent + DUNGEON_ENERGY > policy.dailyEnergyLimit)
    throw new NothingDone('DUNGEON_REPLAY_NO_ENERGY', 'The rules spare no energy for a dungeon.')
  const { regionId, stageNumber } = stage
  await replay(run, folder, 1000 * regionId + stageNumber, { energy: DUNGEON_ENERGY })
  spend(account, resource.energy, DUNGEON_ENERGY, run.now)
  countDeed(account, battle(DUNGEONS, true, regionId), 1, run.now)
  countDeed(account, { Class: 'QuestCompletionByLoot', AreaTypeId: DUNGEONS }, 1, run.now)
  run.gainGear(1)
  run.print(
    `dungeon-replay: status=settled region=${regionId} stage=${stageNumber} energy=${DUNGEON_ENERGY} result=win`,
  )
}

/** False when there is no quest for it, or too little of what it takes. */
async function mixPotion(run: Run, { outputId, ingredientReserve, silverReserve }: PotionMix): Promise<boolean> {
  // The time is taken once, before the wait, so all bookings of the potion bear the same instant.
  const { account, now } = run
  const { stock } = account
  const quest = account.quests.find(({ PrototypeId }) => PrototypeId === POTION_QUEST_PROTOTYPE)
  // The output decides the recipe: an id that ends in 2 costs 20,000 silver, any other 100,000,
  // and the ingredient is the id just below it.
  const silver = outputId % 10 === 2 ? 20_000 : 100_000
  const ingredient = outputId - 1
  // Both reserves must be left after mixing: an ingredient reserve of 5 takes 15 in stock.
  const isSpared =
    stock.amount(ingredient) - POTION_INGREDIENTS >= ingredientReserve &&
    stock.amount(resource.silver) - silver >= silverReserve
  if (!quest || !isOpen(quest) || !isSpared) return false
  const target = { quest: { id: quest.QuestId, deadlineUtc: quest.TimeDeadlineUtc } }
  const potion = run.ledger('CORVA_DUNGEON_REPLAY_ROOT', 'potion.json', {})
  // State 0 goes to the ledger before anything is spent, and state 1 after the deed is counted, so
  // a mix that was cut short can be told from a finished one.
  potion.change(ledger => void Object.assign(ledger, { accountId: account.id, state: 0, target }))
  await run.pass()
  spend(account, ingredient, POTION_INGREDIENTS, now)
  spend(account, resource.silver, silver, now)
  stock.gain(outputId, 1, now)
  countDeed(account, doing(MIXING), 1, now)
  // Only the state changes; Object.assign keeps the account and the target written before.
  potion.change(ledger => void Object.assign(ledger, { state: 1 }))
  run.print(`dungeon-replay: status=mixed potion=${outputId} silver=${silver}`)
  return true
}
