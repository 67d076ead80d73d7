/*
 * Hands battles over to the simulated game and settles them once they are over. A starting action
 * checks that nothing is uncollected, lets `handOff` put the one background record on the account,
 * and notes the run id in a ledger file. `collectBattles` later reads that record, waits for its
 * end, and closes the matching ledger through the `settle` entry for its kind. The run id ties the
 * record, the printed frames and the ledger entries together.
 */
import { randomUUID } from 'node:crypto'
import type { ActionName, ActionResults } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { DAY_MS, utcDay } from '../../app/shared/time.ts'
import { type BackgroundBattles, REFILL_GEMS, uncollectedBattles } from '../game/background.ts'
import { CAMPAIGN_ENERGY, CAMPAIGN_QUESTS, CAMPAIGN_STAGE } from '../game/campaign.ts'
import { isOpen } from '../game/deeds.ts'
import { ActionFailure, BATTLE_STEPS, NothingDone, type Run } from './run.ts'

/**
 * `difficulty` and `refill` may be left out; `handOff` then takes 1 and `off`.
 */
type Plan = Pick<BackgroundBattles, 'kind' | 'stageIds'> &
  Partial<Pick<BackgroundBattles, 'difficulty' | 'refill'>> & {
    /** The period to which the core counts the run. */
    periodId: string
  }

/** Leaves battles to the game itself and says which; their rewards are collected by another action. */
export function handOff(run: Run, plan: Plan): BackgroundBattles {
  // `periodId` is split off because it belongs to the record's `owner`, while `battles` keeps
  // `kind` and `stageIds` for the top level.
  const { periodId, difficulty = 1, refill = 'off', ...battles } = plan
  const runId = randomUUID()
  // The energy is read now, before any battle can spend some, so that the fortress summary can set
  // it against the energy at pickup. The counters start at zero and are read again when the run is
  // settled.
  const background: BackgroundBattles = {
    runId,
    ...battles,
    difficulty,
    refill,
    startedAt: run.now,
    battleMs: BATTLE_STEPS * run.game.stepTime(),
    fought: 0,
    won: 0,
    spent: 0,
    energyBefore: run.account.stock.amount(resource.energy),
    hasEnded: false,
    isCollected: false,
    owner: {
      action: run.action,
      botSession: run.botSession,
      processStartedUtc: toMilliseconds(run.client.startedUtc),
      periodId,
    },
  }
  // This replaces whatever record was there, so callers must first refuse to start while a run is
  // uncollected, or its rewards would be lost.
  run.account.background = background
  const frame = {
    action: run.action,
    runId,
    stageId: battles.stageIds[0],
    processStartedUtc: background.owner.processStartedUtc,
    botSession: run.botSession,
    periodId,
    expected: { battles: battles.stageIds.length, refillArmed: refill === 'armed' },
  }
  run.print(`desktop-action: background|${JSON.stringify(frame)}`)
  return background
}

/** The core knows instants to three digits of a second, cut and not rounded. */
function toMilliseconds(stamp: string): string {
  // `12:00:05.1239Z` becomes `12:00:05.123Z`, and `12:00:05Z`, which has no fraction, becomes
  // `12:00:05.000Z`.
  const [, seconds, fraction = ''] = /^([^.]*?)(?:\.(\d+))?Z$/.exec(stamp) ?? []
  return `${seconds}.${fraction.slice(0, 3).padEnd(3, '0')}Z`
}

/**
 * Shared by `playCampaign`, which writes the file, and `settle.campaign`, which removes it; both
 * must name the same one.
 */
const CAMPAIGN_LEDGER = ['CORVA_CAMPAIGN_HISTORY', 'background.json'] as const

/** Has the game win as many campaign battles as the day's quest still asks for. */
export async function playCampaign(run: Run): Promise<ActionResults['campaign-daily']> {
  const { account } = run
  const quest = account.quests.find(({ PrototypeId }) => CAMPAIGN_QUESTS.includes(PrototypeId))
  if (!quest) throw new NothingDone('CAMPAIGN_NO_QUEST', 'There is no campaign quest today.')
  // Checked before any screen is opened and before `handOff` could overwrite the waiting record.
  if (uncollectedBattles(account))
    throw new NothingDone('CAMPAIGN_BACKGROUND_PENDING', 'a background result still needs pickup.')
  const { CurrentPoints, NeedCollectPoints } = quest.Objectives[0] ?? {}
  // A quest that needs 3 points and has 0 asks for three battles. For a finished quest the number
  // goes unused, as the `isOpen` test below returns first.
  const battles = (NeedCollectPoints ?? 0) - (CurrentPoints ?? 0)
  await run.onScreens(['StorylineRegionDialogContext', 'HeroesSelectionPveDialogContext'], () => run.pass())
  if (!isOpen(quest)) return campaignResult(run, 'complete')
  // All or nothing: at 8 energy a battle, three battles need 24, and with 23 none is started.
  if (account.stock.amount(resource.energy) < battles * CAMPAIGN_ENERGY)
    throw new NothingDone('CAMPAIGN_NO_ENERGY', `${battles} battles need ${battles * CAMPAIGN_ENERGY} energy.`)
  const stageIds = Array.from({ length: battles }, () => CAMPAIGN_STAGE)
  // The quest's own deadline names the period; the plain day stands in when the quest has none.
  const periodId = quest.TimeDeadlineUtc ?? utcDay(run.now)
  const { runId } = handOff(run, { kind: 'campaign', stageIds, periodId })
  run
    .ledger(...CAMPAIGN_LEDGER, {})
    .change(record => Object.assign(record, { runId, stageId: CAMPAIGN_STAGE, battles }))
  run.print(`campaign: background handed off run=${runId} stage=${CAMPAIGN_STAGE}`)
  return campaignResult(run, 'background-running')
}

/**
 * The default for `battles` is read at the moment of the call, so after `handOff` it is the new
 * run. The quest is looked up again as well, so the points are those at the time of the report and
 * not those from the start of the action.
 */
function campaignResult(
  { account }: Run,
  state: string,
  battles = account.background,
): ActionResults['campaign-daily'] {
  const quest = account.quests.find(({ PrototypeId }) => CAMPAIGN_QUESTS.includes(PrototypeId))
  const objective = quest?.Objectives[0]
  return {
    state,
    battleId: battles?.runId ?? '',
    battleResult: state === 'collected' ? 'win' : state === 'background-running' ? 'running' : 'none',
    questId: quest?.QuestId ?? 0,
    countCollected: objective?.CurrentPoints ?? 0,
    countRequired: objective?.NeedCollectPoints ?? 0,
    stageId: CAMPAIGN_STAGE,
    energy: account.stock.amount(resource.energy),
    energyCost: CAMPAIGN_ENERGY,
  }
}

const FORTRESS_STAGE = 15
/** The engine counts days from the first of the year 1, and a refill is open until it was bought. */
const DAYS_BEFORE_EPOCH = 719_162
const REFILL_OPEN = 1
const REFILL_DONE = 2

/**
 * `window` says something only about `day`; on another day it counts as open. An entry stays
 * `pending` with a null `observedSpend` until `settle.fortress` fills it in.
 */
interface KeyLedger {
  day: number
  window: number
  entries: {
    day: number
    window: number
    status: string
    runId: string
    refillGems: number
    observedSpend: number | null
    start: { refillArmed: boolean }
  }[]
}

/**
 * Raid and settlement both open the ledger here and so share one file. The initial day 0 matches
 * no present day, so a fresh ledger never blocks a refill.
 */
function keyLedger(run: Run) {
  return run.ledger<KeyLedger>('CORVA_IRON_TWINS_HISTORY', 'iron-twins-keys.json', { day: 0, window: 0, entries: [] })
}

/** Has the game spend all fortress keys; on a Sunday it may buy new ones once. */
export async function raidFortress(run: Run): Promise<void> {
  const { account, now } = run
  // The instant 0 gives 719162, and so does every moment of that UTC day; the next midnight gives
  // 719163.
  const day = DAYS_BEFORE_EPOCH + Math.floor(now / DAY_MS)
  const keys = account.stock.amount(resource.fortressKey)
  if (uncollectedBattles(account))
    throw new ActionFailure('NAV_PRECONDITION_UNMET', 'An unowned background run/results block Iron Twins work')
  // A refill needs the request, a UTC Sunday, and no purchase recorded for this same day. A
  // purchase noted on an earlier day does not count against it.
  const { day: lastDay, window } = keyLedger(run).read()
  const buys =
    run.request.sundayKeys === true && new Date(now).getUTCDay() === 0 && !(lastDay === day && window === REFILL_DONE)
  // Having no keys is acceptable when a refill is armed, as the bought keys then carry the whole
  // run.
  if (keys < 1 && !buys) throw new NothingDone('IRON_TWINS_NO_KEYS', 'There are no fortress keys.')
  await run.onScreens(['BattleModeSelectionDialogContext', 'HeroesSelectionPveDialogContext'], () => run.pass())
  const refill = buys ? 'armed' : 'off'
  // One battle per key, and six more for a refill: 4 keys give 10 battles with it and 4 without; 0
  // keys give 6.
  const stageIds = Array.from({ length: keys + (buys ? 6 : 0) }, () => FORTRESS_STAGE)
  const { runId } = handOff(run, { kind: 'fortress', stageIds, refill, periodId: utcDay(now) })
  keyLedger(run).change(ledger => {
    // The window is reopened before the entry copies it. On the same day it is left alone, so a
    // purchase already made stays on record.
    if (ledger.day !== day) Object.assign(ledger, { day, window: REFILL_OPEN })
    const start = { refillArmed: buys }
    ledger.entries.push({
      day,
      window: ledger.window,
      status: 'pending',
      runId,
      refillGems: 0,
      observedSpend: null,
      start,
    })
  })
  run.print(`iron-twins: background handed off run=${runId} stage=${FORTRESS_STAGE} refill=${refill}`)
}

/** Collects what the game's own battles brought, once they are over. */
export async function collectBattles(run: Run): Promise<ActionResults['campaign-daily'] | undefined> {
  const { account } = run
  await run.onScreens(['BackgroundBattleRewardListOverlayContext'], () => run.pass())
  const battles = uncollectedBattles(account)
  if (!battles) {
    resolve(run, { runId: '*', status: 'retired', cause: 'idle-all-ledgers-settled' })
    run.print('multibattle-rewards: idle/no-op')
    return
  }
  // Nothing is changed and no resolution frame is printed, so the action can be repeated until the
  // battles are over.
  if (!battles.hasEnded) {
    run.print('multibattle-rewards: deferred (battle active)')
    return
  }
  // The record stays on the account and only this flag changes, which makes the next pickup find
  // nothing to collect.
  battles.isCollected = true
  run.gainGear(battles.won)
  // The `Record` type makes the compiler demand a settlement for every kind, so a new kind cannot
  // be forgotten here.
  settle[battles.kind](run, battles)
  resolve(run, { runId: battles.runId, stageId: battles.stageIds[0], status: 'collected' })
  const isCampaign = battles.kind === 'campaign'
  const share = isCampaign ? ` (Campaign ${battles.won}/${battles.stageIds.length})` : ''
  run.print(`multibattle-rewards: settled run=${battles.runId}${share}`)
  return isCampaign ? campaignResult(run, 'collected', battles) : undefined
}

interface Resolution {
  runId: string
  stageId?: number
  status: 'collected' | 'retired'
  cause?: string
}

function resolve(run: Run, { runId, stageId, status, cause }: Resolution): void {
  // `JSON.stringify` drops undefined members; the nulls keep `stageId` and `cause` present in
  // every frame.
  const frame = {
    action: run.action,
    runId,
    stageId: stageId ?? null,
    status,
    accounting: 'settled',
    cause: cause ?? null,
  }
  run.print(`desktop-action: background-resolution|${JSON.stringify(frame)}`)
}

/** How the engine closes its books on each kind of battles. */
const settle: Record<BackgroundBattles['kind'], (run: Run, battles: BackgroundBattles) => void> = {
  campaign: run => run.ledger(...CAMPAIGN_LEDGER, {}).remove(),
  fortress: (run, battles) => {
    // A refill that was armed but not bought costs no gems and leaves the window open for another
    // raid that day.
    const refillGems = battles.refill === 'bought' ? REFILL_GEMS : 0
    keyLedger(run).change(ledger => {
      // A run without an entry adds none, yet a purchase still closes the window.
      const entry = ledger.entries.find(({ runId }) => runId === battles.runId)
      if (entry) Object.assign(entry, { status: 'complete', refillGems, observedSpend: battles.spent })
      if (refillGems > 0) ledger.window = REFILL_DONE
    })
    const { periodId, botSession, processStartedUtc } = battles.owner
    run.summary('iron-twins-pickup', {
      periodId,
      botSession,
      processStartedUtc,
      runId: battles.runId,
      stageId: FORTRESS_STAGE,
      observedSpend: battles.spent,
      energyBefore: battles.energyBefore,
      energyAfter: run.account.stock.amount(resource.energy),
    })
    run.print(`iron-twins-keys: run=${battles.runId} observedSpend=${battles.spent} refillGems=${refillGems}`)
  },
  climb: (run, battles) => settleTower(run, battles, 'doom-tower-blocks.json', 'doom-tower-block'),
  bosses: (run, battles) => settleTower(run, battles, 'doom-tower-silver.json', 'doom-tower-silver'),
}

interface TowerLedger {
  lossLatchedDay?: string | null
  lossLatchedSession?: string | null
  entries: {
    status: string
    runId: string | null
    stageId: number
    observedSpend: number | null
    completedDayId: string | null
  }[]
}

/**
 * The actions that start tower runs write their entries through this function, and `settleTower`
 * must open the same file to find them.
 */
export function towerLedger(run: Run, file: 'doom-tower-blocks.json' | 'doom-tower-silver.json') {
  return run.ledger<TowerLedger>('CORVA_DOOM_TOWER_HISTORY', file, { entries: [] })
}

function settleTower(
  run: Run,
  battles: BackgroundBattles,
  file: Parameters<typeof towerLedger>[1],
  kind: ActionName,
): void {
  // The entry is found by run id and gets the day of the pickup, which can be later than the day
  // of the hand-off. Only silver runs add battle counts to their summary.
  const { runId, stageIds, difficulty, fought, won, spent } = battles
  towerLedger(run, file).change(({ entries }) => {
    const entry = entries.find(entry => entry.runId === runId)
    if (entry) Object.assign(entry, { status: 'complete', observedSpend: spent, completedDayId: utcDay(run.now) })
  })
  const battleCounts = kind === 'doom-tower-silver' ? { wonBattles: won, completedBattles: fought, result: 'won' } : {}
  run.summary(kind, { stageId: stageIds[0], difficulty, observedSpend: spent, ...battleCounts })
}
