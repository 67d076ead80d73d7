import { randomUUID } from 'node:crypto'
import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { championFamilies, championFamilyBase } from '../../app/shared/champions.ts'
import { resource } from '../../app/shared/resources.ts'
import type { ArenaOpponent } from '../../app/shared/snapshot/snapshot.ts'
import { ticksAt } from '../../app/shared/tick-counts.ts'
import { DAY_MS, stamp, utcDay } from '../../app/shared/time.ts'
import { createOpponents, FREE_REFRESH_EVERY } from '../game/arena.ts'
import { fighters } from '../game/champions.ts'
import { battle, countDeed, daily, spend } from '../game/deeds.ts'
import { BASTION } from '../game/game.ts'
import type { Run } from './run.ts'

/** What sets the arenas apart that are fought over a page of opponents. */
interface Arena {
  name: string
  place: 'classic' | 'tag'
  /** Begins the names of what the engine tells of it. */
  kind: 'arena' | 'tag-arena'
  folder: string
  screen: string
  token: number
  area: number
  region: number
  powerOf: (opponent: ArenaOpponent) => number
}

const classic: Arena = {
  name: 'Classic Arena',
  place: 'classic',
  kind: 'arena',
  folder: 'CORVA_CLASSIC_ARENA_HISTORY',
  screen: 'ArenaDialogContext',
  token: resource.classicToken,
  area: 3,
  region: 301,
  powerOf: opponent => opponent.TeamPower,
}

const tag: Arena = {
  name: 'Tag Arena',
  place: 'tag',
  kind: 'tag-arena',
  folder: 'CORVA_TAG_ARENA_HISTORY',
  screen: 'Arena3x3DialogContext',
  token: resource.tagToken,
  area: 6,
  region: 601,
  powerOf: opponent => opponent.TeamsPower,
}

/** The rules that both arenas know. */
interface Rules {
  maxOpponentTeamPower: number
  avoidChampionIds?: readonly number[]
  useExpiringInboxRefills?: boolean
  additionalInboxRefillsPerDay?: number
  maxGemRefillsPerReset?: number
}

const CLASSIC_FIGHT_QUEST = 110100
/** What the account's own teams are worth. */
const OWN_POWER = 260_000

/** Fights the weakest opponents that the rules allow, until the limit, the tokens or the page are at their end. */
export async function farmClassicArena(run: Run): Promise<void> {
  const { arenaPolicy, excludedOpponentIds = [] } = run.request
  if (!arenaPolicy) return
  const limit = arenaPolicy.battleLimit || Number.POSITIVE_INFINITY
  run.client.screens = boardOf(classic)
  await run.pass()
  let fought = 0
  while (fought < limit && run.account.stock.amount(classic.token) > 0) {
    const opponent = chooseOpponent(run, classic, arenaPolicy, excludedOpponentIds)
    if (!opponent) {
      if (fought === 0) return refresh(run, classic, 'no eligible opponents; a new page is needed.')
      break
    }
    await fightClassic(run, opponent)
    fought++
    if (run.isPaused) break
  }
  const goesOn = fought < limit && !run.isPaused && run.account.stock.amount(classic.token) < 1
  const hasRefilled = (fought === 0 || goesOn) && refill(run, classic, arenaPolicy)
  // A visit that has fought nobody always tells why.
  if (fought === 0 && !hasRefilled) run.print('Classic Arena: no tokens or eligible inbox refills.')
  if (fought > 0) await leaveBoard(run)
}

async function leaveBoard(run: Run): Promise<void> {
  await run.pass()
  run.print('classic-arena-navigation: bastion return requested')
  run.client.screens = BASTION
  run.print('game-readback: operation=classic-arena-bastion outcome=Ready reads=2 discarded=0 elapsedMs=40')
}

async function fightClassic(run: Run, opponent: ArenaOpponent): Promise<void> {
  const { account } = run
  const row = {
    battleId: randomUUID(),
    accountId: account.id,
    opponentId: opponent.Id,
    result: 'pending',
    startedAt: stamp(run.now),
    finishedAt: null as string | null,
    playerName: opponent.Name,
    clanName: opponent.Clan ?? '',
    teamPower: opponent.TeamPower,
    championIds: opponent.HeroTypeIds,
  }
  writeHistory(run, classic, row)
  run.print(JSON.stringify(row))
  await run.fight(boardOf(classic))
  const isWon = settle(run, classic, opponent)
  countDeed(account, daily(CLASSIC_FIGHT_QUEST), 1, run.now)
  Object.assign(row, { result: isWon ? 'win' : 'loss', finishedAt: stamp(run.now) })
  writeHistory(run, classic, row)
  run.summary('arena-fight', { battle: row })
}

/** Fights one series of three rounds. */
export async function farmTagArena(run: Run): Promise<void> {
  const { tagArenaPolicy } = run.request
  const { account } = run
  if (!tagArenaPolicy) return
  run.client.screens = boardOf(tag)
  await run.pass()
  const tokensBefore = account.stock.amount(tag.token)
  if (tokensBefore < 1) {
    if (!refill(run, tag, tagArenaPolicy))
      run.print(
        'Tag Arena: 0 observed tokens cannot fund one series while keeping the reserve of 0; nothing is dispatched.',
      )
    return
  }
  const opponent = chooseOpponent(run, tag, tagArenaPolicy)
  if (!opponent) return refresh(run, tag, 'no eligible opponent remains on this board; nothing is dispatched.')
  const row = {
    attemptId: randomUUID(),
    accountId: account.id,
    result: 'pending',
    opponentId: opponent.Id,
    opponentName: opponent.Name,
    clanName: opponent.Clan ?? '',
    opponentTeamsPower: opponent.TeamsPower,
    teamChampionIds: [0, 1, 2].map(round => ownTeam(run, round)),
    startedAt: stamp(run.now),
    finishedAt: null as string | null,
  }
  writeHistory(run, tag, row)
  await run.fight()
  const isWon = settle(run, tag, opponent)
  Object.assign(row, { result: isWon ? 'win' : 'loss', finishedAt: stamp(run.now) })
  writeHistory(run, tag, row)
  const roundsWon = account.chance.between(isWon ? 2 : 0, isWon ? 3 : 1)
  run.summary('tag-arena-series', {
    series: { ...row, roundsWon, tokensBefore, tokensAfter: account.stock.amount(tag.token) },
  })
}

/** The page of opponents lies over the Bastion. */
function boardOf({ screen }: Arena): string[] {
  return [...BASTION, screen]
}

function ownTeam({ account }: Run, round: number): number[] {
  return fighters(account.champions)
    .slice(4 * round, 4 * round + 4)
    .map(({ TypeId }) => TypeId)
}

/** The weakest that the rules allow, as the core plans it too. */
function chooseOpponent(
  { account }: Run,
  { place, powerOf }: Arena,
  { maxOpponentTeamPower, avoidChampionIds = [] }: Rules,
  excluded: readonly number[] = [],
): ArenaOpponent | undefined {
  const avoided = championFamilies([...avoidChampionIds])
  return account.arenas[place].opponents
    .filter(opponent => opponent.Status === 0 && !excluded.includes(opponent.Id))
    .filter(opponent => powerOf(opponent) <= maxOpponentTeamPower)
    .filter(opponent => !opponent.HeroTypeIds.some(id => avoided.includes(championFamilyBase(id))))
    .sort((a, b) => powerOf(a) - powerOf(b) || a.Id - b.Id)[0]
}

/** Pays for a fight and marks its opponent; true when it was won. */
function settle(
  { account, now }: Run,
  { token, area, region, place, powerOf }: Arena,
  opponent: ArenaOpponent,
): boolean {
  spend(account, token, 1, now)
  const isWon = account.chance.happens(1.3 - powerOf(opponent) / (place === 'tag' ? 3 * OWN_POWER : OWN_POWER))
  opponent.Status = isWon ? 2 : 1
  countDeed(account, battle(area, isWon, region), 1, now)
  return isWon
}

/** Asks for a new page, where that is free by now, and lets other work come first. */
async function refresh(run: Run, { name, place, kind }: Arena, sentence: string): Promise<void> {
  const arena = run.account.arenas[place]
  run.print(`${name}: ${sentence}`)
  if (run.now - arena.refreshedAt < FREE_REFRESH_EVERY) {
    run.client.screens = BASTION
    return
  }
  await run.pass()
  Object.assign(arena, {
    refreshedAt: run.now,
    opponents: createOpponents(run.account.chance, place === 'tag' ? 3 : 1),
  })
  run.summary(`${kind}-refresh`, {})
  run.summary(`${kind}-yield`, { reason: 'refresh' })
}

interface RefillRow {
  itemId: number | null
  day: string
  tokens: number
  expiring: boolean
  status: string
}

/** Takes a refill out of the inbox, or buys one, and lets other work come first; false when the rules allow none. */
function refill(run: Run, arena: Arena, rules: Rules): boolean {
  const { account, now } = run
  const { useExpiringInboxRefills, additionalInboxRefillsPerDay = 0, maxGemRefillsPerReset = 0 } = rules
  const ledger = run.ledger<RefillRow[]>(arena.folder, 'refills.json', [])
  const today = ledger.read().filter(({ day, status }) => day === utcDay(now) && status === 'confirmed')
  const taken = (isBought: boolean) => today.filter(row => !row.expiring && (row.itemId === null) === isBought).length
  const isExpiring = ({ ExpiresUtc }: { ExpiresUtc: string }) => Date.parse(ExpiresUtc) - now <= DAY_MS
  const item = account.inbox
    .filter(({ ResourceTypeId }) => ResourceTypeId === arena.token)
    .find(item => (isExpiring(item) ? useExpiringInboxRefills : taken(false) < additionalInboxRefillsPerDay))
  if (item) {
    account.inbox = account.inbox.filter(({ ItemId }) => ItemId !== item.ItemId)
    const expiring = isExpiring(item)
    const expiresTicks = String(ticksAt(Date.parse(item.ExpiresUtc)))
    run.summary(`${arena.kind}-refill`, { tokens: item.Tokens, expiring, expiresTicks })
    gainTokens(run, arena, { itemId: item.ItemId, tokens: item.Tokens, expiring })
    return true
  }
  if (arena.kind !== 'tag-arena' || taken(true) >= maxGemRefillsPerReset) return false
  const quote = run.ledger(arena.folder, `shop-${randomUUID()}.json`, {})
  quote.change(content => void Object.assign(content, { status: 'pending', gems: REFILL_GEMS }))
  const isPaid = spend(account, resource.gem, REFILL_GEMS, now)
  quote.change(content => void Object.assign(content, { status: isPaid ? 'complete' : 'refused' }))
  if (!isPaid) return false
  run.summary('tag-arena-shop-refill', { gems: REFILL_GEMS, tokens: REFILL_TOKENS })
  gainTokens(run, arena, { itemId: null, tokens: REFILL_TOKENS, expiring: false })
  return true
}

const REFILL_GEMS = 40
const REFILL_TOKENS = 10

function gainTokens(
  run: Run,
  { token, folder, kind }: Arena,
  refill: Pick<RefillRow, 'itemId' | 'tokens' | 'expiring'>,
): void {
  run.account.stock.gain(token, refill.tokens, run.now)
  run.ledger<RefillRow[]>(folder, 'refills.json', []).change(rows => {
    rows.push({ ...refill, day: utcDay(run.now), status: 'confirmed' })
  })
  run.summary(`${kind}-yield`, { reason: 'refill' })
}

/** A later line about the same fight takes the place of the earlier one. */
function writeHistory(run: Run, { folder }: Arena, row: object): void {
  const file = run.file(folder, 'jsonl')
  if (!file) return
  mkdirSync(dirname(file), { recursive: true })
  appendFileSync(file, `${JSON.stringify(row)}\n`)
}
