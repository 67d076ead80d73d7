/*
 * Does the work that quests ask for and counts it as deeds on the account. Summoning, feeding and
 * artifact upgrades repeat until their quest is no longer open; it is countDeed that moves the
 * quest on and so ends these loops. Ascension and glyphs do a single deed for the quest that the
 * request names. Each round lets a step pass before it takes anything, so an engine ended during
 * the wait leaves that round unpaid and uncounted. Missing means end the work either with
 * NothingDone or with a state in the result.
 */
import type { ActionResults } from '../../app/shared/actions.ts'
import { ACCESSORY_QUEST_PROTOTYPE } from '../../app/shared/quests/advanced-quests.ts'
import { resource } from '../../app/shared/resources.ts'
import type { QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import { createChampion } from '../game/champions.ts'
import { countDeed, daily, doing, isOpen, spend } from '../game/deeds.ts'
import { NothingDone, type Run } from './run.ts'

/**
 * The prototypes serve twice: questOf finds the quest by them, and daily() makes the deed from the
 * same number, so the deed counts for the quest that the loop watches.
 */
const SUMMON = 110000
const TAVERN = 110003
const UPGRADE = 110203
const COLLECTION = 2000
const RESERVE = 500

/** Opens Mystery Shards until the day's quest is done. */
export async function summonChampions(run: Run): Promise<ActionResults['summon-champions']> {
  const { account } = run
  // The quest is looked up anew in each round, because midnight may have replaced it during the
  // wait.
  while (isOpen(questOf(run, SUMMON))) {
    if (account.shards.mystery < 1) throw new NothingDone('SUMMON_NO_SHARDS', 'There are no Mystery Shards to open.')
    // The wait comes before the shard is taken: if it is cut short, both the shards and the
    // collection are as they were.
    await run.pass()
    account.shards.mystery--
    // The Id of the last champion is handed on, or 0 for an empty collection, so new champions
    // belong at the end of the list.
    account.champions.push(createChampion(account.chance, account.champions.at(-1)?.Id ?? 0))
    countDeed(account, daily(SUMMON), 1, run.now)
  }
  const progress = progressOf(questOf(run, SUMMON))
  const { shards, champions } = account
  run.print(
    `summon: state=complete ${progressText(progress)} shards=${shards.mystery} ` +
      `collection=${champions.length}/${COLLECTION} reserve=0/${RESERVE} destination=collection`,
  )
  return {
    state: 'complete',
    ...progress,
    shardCount: shards.mystery,
    collectionCount: champions.length,
    collectionCapacity: COLLECTION,
    reserveCount: 0,
    reserveCapacity: RESERVE,
    summonToReserve: false,
  }
}

/** Feeds a brew to new champions, one level each, until the day's quest is done. */
export async function upgradeInTavern(run: Run): Promise<ActionResults['tavern-upgrade']> {
  const { account } = run
  // A heroId of 0 means that nobody was fed, which is also what a quest that was done beforehand
  // reports, with the state complete.
  let fed = { heroId: 0, heroTypeId: 0, level: 0, affinity: 0 }
  let state = 'complete'
  while (isOpen(questOf(run, TAVERN))) {
    // A fed champion is at level 2 and no longer matches, so each brew goes to another one. Locked
    // champions are left out.
    const champion = account.champions.find(({ Level, Locked }) => Level === 1 && !Locked)
    if (!champion || account.brews < 1) {
      // When both are lacking, the missing champion is the one that is reported.
      state = champion ? 'no-brew' : 'no-champion'
      break
    }
    await run.pass()
    account.brews--
    champion.Level++
    countDeed(account, daily(TAVERN), 1, run.now)
    // The affinity follows from the Id and lies between 1 and 4: Id 10 leaves 2 when divided by 4
    // and gives 3.
    const affinity = 1 + (champion.Id % 4)
    fed = { heroId: champion.Id, heroTypeId: champion.TypeId, level: champion.Level, affinity }
    // The champion has already risen and the deed is counted by now, hence levelBefore is taken as
    // one less than the current level.
    run.summary('tavern-feed', {
      questPrototypeId: TAVERN,
      countRequired: progressOf(questOf(run, TAVERN)).countRequired,
      affinity,
      heroTypeId: champion.TypeId,
      levelBefore: champion.Level - 1,
      levelAfter: champion.Level,
      brewsRemaining: account.brews,
    })
  }
  const progress = progressOf(questOf(run, TAVERN))
  const { countCollected, countRequired } = progress
  if (fed.heroId === 0)
    run.summary('tavern-upgrade', { state, questPrototypeId: TAVERN, countCollected, countRequired })
  run.print(
    `tavern: state=${state} quest=${progress.questId} hero=${fed.heroId} type=${fed.heroTypeId} level=${fed.level} ` +
      `affinity=${fed.affinity} brews=${account.brews} progress=${countCollected}/${countRequired}`,
  )
  return { state, ...progress, ...fed, brewCount: account.brews }
}

/** What an attempt at an artifact of the day's quest costs, and the quick way to level 4 of an accessory. */
const ATTEMPT_COST = 12_000
const ACCESSORY_COST = 60_000

/** Tries artifacts, some in vain, until the day's quest is done; or raises one accessory for the advanced quest. */
export async function upgradeArtifacts(run: Run): Promise<ActionResults['artifact-upgrade']> {
  const { account, request } = run
  const isAccessory = request.accessoryUpgrade === true
  const prototype = isAccessory ? ACCESSORY_QUEST_PROTOTYPE : UPGRADE
  // The id stays 0 until an attempt has been paid for, and the end of the action tells from it
  // whether there was any.
  const artifact = { artifactId: 0, level: 0, rankId: isAccessory ? 4 : 5 }
  let failedUpgrades = 0
  let state = 'complete'
  const silverCost = isAccessory ? ACCESSORY_COST : ATTEMPT_COST
  while (isOpen(questOf(run, prototype))) {
    await run.pass()
    // Each attempt is paid for by itself. With 30,000 silver, two attempts at 12,000 go through
    // and the third ends the loop as no-silver, keeping what the first two achieved.
    if (!spend(account, resource.silver, silverCost, run.now)) {
      state = 'no-silver'
      break
    }
    const levelBefore = artifact.level
    // An accessory succeeds without a draw of chance; an artifact succeeds in seven of ten
    // attempts on average.
    const succeeded = isAccessory || account.chance.happens(0.7)
    // The first paid attempt takes a new gear id and later ones keep it, so one run works on one
    // artifact and uses up one id.
    artifact.artifactId ||= account.nextGearId++
    // A success adds one level and a failure none, since Number(false) is 0; an accessory goes
    // from 0 to 4 in one go.
    artifact.level += isAccessory ? 4 : Number(succeeded)
    if (!succeeded) failedUpgrades++
    // A failed attempt counts for the daily quest as well, so the quest may be done at a level
    // below the number of attempts. The accessory counts its four levels at once.
    countDeed(account, isAccessory ? doing(27) : daily(UPGRADE), isAccessory ? 4 : 1, run.now)
    run.summary('artifact-attempt', {
      ...progressOf(questOf(run, prototype)),
      questPrototypeId: prototype,
      artifactId: artifact.artifactId,
      rankId: artifact.rankId,
      isAccessory,
      levelBefore,
      levelAfter: artifact.level,
      succeeded,
      silverCost,
      silverBalance: account.stock.amount(resource.silver),
    })
  }
  const progress = progressOf(questOf(run, prototype))
  const { countCollected, countRequired } = progress
  const silverBalance = account.stock.amount(resource.silver)
  // Without an attempt no artifact-attempt summary was sent, so this one tells how the quest and
  // the silver stand.
  if (artifact.artifactId === 0)
    run.summary('artifact-upgrade', {
      state,
      questPrototypeId: prototype,
      countCollected,
      countRequired,
      silverBalance,
      silverCost,
    })
  run.print(
    `artifact: state=${state} quest=${progress.questId} artifact=${artifact.artifactId} revision=1 ` +
      `level=${artifact.level} rank=${artifact.rankId} accessory=${isAccessory ? 'yes' : 'no'} silverCost=${silverCost} ` +
      `silver=${silverBalance} failed=${failedUpgrades} progress=${countCollected}/${countRequired}`,
  )
  return {
    state,
    ...progress,
    ...artifact,
    artifactRevision: 1,
    silverCost,
    silverBalance,
    failedUpgrades,
    isAccessory,
  }
}

const ASCENSION_COST = 100_000

/**
 * Pays for one ascension and counts it. A quest that is absent or closed ends the action before
 * any time passes, and too little silver ends it before the deed is counted.
 */
export async function ascendGear(run: Run): Promise<void> {
  const quest = namedQuest(run)
  await run.pass()
  if (!spend(run.account, resource.silver, ASCENSION_COST, run.now))
    throw new NothingDone('GEAR_ASCENSION_NO_SILVER', 'There is not enough silver.')
  // The deed carries no quest id: the named quest only decides whether the work may start, and
  // appears in the printed line.
  countDeed(run.account, { Class: 'QuestCompletionByArtifact', Code: 3 }, 1, run.now)
  run.print(`gear-ascension: status=credited quest=${quest.QuestId}`)
}

/** Uses up one of the approved glyphs. */
export async function applyGlyph(run: Run): Promise<void> {
  const quest = namedQuest(run)
  const { glyphs } = run.account
  // The order of materialIds decides. With none left of 7001 and one of 7011, 7011 is taken; a
  // glyph missing from the account counts as 0, and without a policy nothing is found.
  const material = run.request.glyphPolicy?.materialIds.find(id => (glyphs[id] ?? 0) > 0)
  await run.pass()
  // A refusal is an ordinary line and not an error; it leaves glyphs and quest untouched.
  if (material === undefined) return run.print('glyph-apply: status=refused No approved Glyph is left.')
  glyphs[material] = (glyphs[material] ?? 0) - 1
  countDeed(run.account, doing(23), 1, run.now)
  run.print(`glyph-apply: status=credited quest=${quest.QuestId} glyph=${material}`)
}

/** Today's quest with this prototype; midnight puts another one in its place. */
function questOf({ account }: Run, prototype: number): QuestRow {
  const quest = account.quests.find(({ PrototypeId }) => PrototypeId === prototype)
  if (!quest) throw new NothingDone('QUEST_ABSENT', `There is no quest ${prototype} today.`)
  return quest
}

/** The quest that the request names, as long as it is open. */
function namedQuest({ account, request }: Run): QuestRow {
  const quest = account.quests.find(({ QuestId }) => QuestId === request.questId)
  if (!quest || !isOpen(quest)) throw new NothingDone('QUEST_NOT_OPEN', `Quest ${request.questId} is not open.`)
  return quest
}

/**
 * Reads the first objective only. Points go before counts, and as ?? passes over null and
 * undefined alone, a CurrentPoints of 0 is kept as progress. A quest without objectives gives 0 of
 * 0.
 */
function progressOf({ QuestId, Objectives: [objective] }: QuestRow) {
  return {
    questId: QuestId,
    countCollected: objective?.CurrentPoints ?? objective?.CountCollected ?? 0,
    countRequired: objective?.NeedCollectPoints ?? objective?.CountRequired ?? 0,
  }
}

function progressText({ questId, countCollected, countRequired }: ReturnType<typeof progressOf>): string {
  return `quest=${questId} progress=${countCollected}/${countRequired}`
}
