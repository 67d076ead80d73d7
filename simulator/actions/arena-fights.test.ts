import assert from 'node:assert/strict'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { resource } from '../../app/shared/resources.ts'
import { classicArenaDefaults } from '../../app/shared/settings/classic-arena.ts'
import type { ArenaOpponent } from '../../app/shared/snapshot/snapshot.ts'
import { stamp } from '../../app/shared/time.ts'
import { ACCOUNT, playGame } from './test-play.ts'

const NOW = Date.UTC(2026, 10, 26, 12)
const classicRules = { ...classicArenaDefaults, maxOpponentTeamPower: 150_000, battleLimit: 2 }
const tagRules = { maxOpponentTeamPower: 900_000, tokenReserve: 0, stopAfterLoss: false, maxGemRefillsPerReset: 1 }

function board(powers: number[]): ArenaOpponent[] {
  return powers.map((power, index) => ({
    Index: index,
    Id: 100 + index,
    Name: `Rival ${index}`,
    TeamPower: power,
    Points: 2000,
    HeroTypeIds: [6, 16, 26, 36],
    Clan: null,
    PowerShown: null,
    TeamsPower: 3 * power,
    Status: 0,
  }))
}

test('the weakest allowed opponents are fought first, a token each, and each fight is written down', async () => {
  const { act, account, world } = playGame(NOW, { [resource.classicToken]: 5 })
  account().arenas.classic.opponents = board([120_000, 300_000, 90_000, 100_000])
  const { lines } = await act('classic-arena-farm', { arenaPolicy: classicRules, excludedOpponentIds: [103] })
  const fought = lines.filter(line => line.startsWith('summary|')).map(line => JSON.parse(line.slice(8)).battle)
  assert.deepEqual(
    fought.map(battle => battle.opponentId),
    [102, 100],
  )
  assert.equal(account().stock.amount(resource.classicToken), 3)
  assert.deepEqual(
    account().arenas.classic.opponents.map(({ Status }) => Status > 0),
    [true, false, true, false],
  )
  const file = join(world.folder, 'CORVA_CLASSIC_ARENA_HISTORY', `${ACCOUNT}.jsonl`)
  const rows = readFileSync(file, 'utf8')
    .trim()
    .split('\n')
    .map(line => JSON.parse(line).result)
  assert.deepEqual(rows, ['pending', fought[0].result, 'pending', fought[1].result])
})

test('a fight whose engine is killed goes on, and its result stays open', async () => {
  const { act, account, client, world } = playGame(NOW, { [resource.classicToken]: 5 })
  account().arenas.classic.opponents = board([90_000, 90_000])
  world.scenario = { ...world.scenario, stepMs: 20, faults: { killed: { diesAfterMs: 60 } } }
  const { lines } = await act('classic-arena-farm', { arenaPolicy: classicRules })
  assert.equal(lines.length, 1, 'it told of the beginning')
  assert.deepEqual(
    [account().stock.amount(resource.classicToken), client().screens],
    [4, ['BattleFinishArenaDialogContext']],
  )
  const file = join(world.folder, 'CORVA_CLASSIC_ARENA_HISTORY', `${ACCOUNT}.jsonl`)
  assert.match(readFileSync(file, 'utf8'), /^[^\n]*"result":"pending"[^\n]*\n$/)
})

test('a pause ends the farming between two fights', async () => {
  const { act, account, world } = playGame(NOW, { [resource.classicToken]: 5 })
  account().arenas.classic.opponents = board([90_000, 90_000])
  const folder = join(world.folder, 'CORVA_ACTION_PAUSE_DIRECTORY')
  mkdirSync(folder)
  writeFileSync(join(folder, `pause-token-${ACCOUNT}`), '')
  const arenaPolicy = { ...classicRules, useExpiringInboxRefills: false }
  const farm = () => act('classic-arena-farm', { arenaPolicy, botSession: 'token' })
  await farm()
  assert.equal(account().stock.amount(resource.classicToken), 4)
  account().stock.set(resource.classicToken, 0, NOW)
  assert.match((await farm()).lines.join('\n'), /no tokens/)
})

test('a page without an eligible opponent is changed when that is free', async () => {
  const { act, account, read } = playGame(NOW, { [resource.classicToken]: 5 })
  account().arenas.classic.opponents = board([300_000])
  const farm = async () => (await act('classic-arena-farm', { arenaPolicy: classicRules })).lines
  assert.match(
    (await farm()).join('\n'),
    /no eligible opponents;.*\nsummary.*arena-refresh.*\nsummary.*"reason":"refresh"/,
  )
  account().arenas.classic.opponents = board([300_000])
  assert.deepEqual((await farm()).length, 1)
  assert.equal(read().ClassicTokens, 5)
})

test('without tokens an expiring refill is taken, then one is bought, and then nothing is left to do', async () => {
  const { act, account, world } = playGame(NOW, { [resource.tagToken]: 0, [resource.gem]: 500 })
  account().inbox = [{ ItemId: 1, ResourceTypeId: 6, Tokens: 5, ExpiresUtc: stamp(world.now + 3_600_000) }]
  const tokens = []
  for (const rules of [{ ...tagRules, useExpiringInboxRefills: true }, tagRules, tagRules]) {
    await act('tag-arena-farm', { tagArenaPolicy: rules })
    tokens.push(account().stock.amount(resource.tagToken))
    account().stock.set(resource.tagToken, 0, world.now)
  }
  assert.deepEqual(tokens, [5, 10, 0])
  assert.equal(account().stock.amount(resource.gem), 460)
})

test('a series takes a token and counts for its quest', async () => {
  const { act, account } = playGame(NOW, { [resource.tagToken]: 1 })
  account().arenas.tag.opponents = board([100_000])
  const quest = account().quests.find(({ PrototypeId }) => PrototypeId === 5362004)
  const { lines } = await act('tag-arena-farm', { tagArenaPolicy: tagRules })
  assert.match(lines.join('\n'), /"result":"(win|loss)".*"tokensBefore":1,"tokensAfter":0/)
  assert.equal(quest?.Objectives[0]?.CountCollected, 1)
})
