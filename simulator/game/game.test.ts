import assert from 'node:assert/strict'
import { test } from 'node:test'
import { validateSnapshot } from '../../app/core/observation/snapshot-validation.ts'
import { resource } from '../../app/shared/resources.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../app/shared/time.ts'
import { defaultScenario } from '../default-scenario.ts'
import { patched, type Scenario } from '../scenario.ts'
import { readClient, readClientWithRoster } from '../snapshot.ts'
import { Game } from './game.ts'

const TUESDAY_EVENING = Date.UTC(2026, 10, 24, 22)
const LIVELY = 52_077_381
const QUIET = 48_310_962

/** The default game at a time and in a scenario that the test moves on. */
function playGame() {
  const world = { now: TUESDAY_EVENING, scenario: defaultScenario as Scenario }
  const game = new Game(
    () => world.scenario,
    () => world.now,
  )
  const account = (id: number) => game.account(id) ?? assert.fail(`There is no account ${id}.`)
  return { world, game, account }
}

test('every body keeps the contract, on any day and on any screen', () => {
  const { world, game } = playGame()
  const screens = ['ArenaDialogContext', 'Arena3x3DialogContext', 'LiveArenaDialogContext', 'QuestsDialogContext', '']
  world.scenario = patched(defaultScenario, {
    clients: { 6932: { screens }, 9216: { screens: [] }, 15384: { account: null } },
  })
  for (const end = world.now + 40 * DAY_MS; world.now < end; world.now += 31 * HOUR_MS + 11_000)
    for (const client of game.clients())
      for (const read of [readClient, readClientWithRoster])
        assert.equal(validateSnapshot(JSON.parse(JSON.stringify(read(client, world.now))), client.pid), null)
})

test('energy comes back one by one, up to its cap', () => {
  const { world, account } = playGame()
  const { stock } = account(QUIET)
  stock.set(resource.energy, 128, world.now)
  const amounts = [1, 2 * MINUTE_MS, MINUTE_MS, HOUR_MS].map(passed => {
    world.now += passed
    return account(QUIET).stock.amount(resource.energy)
  })
  assert.deepEqual(amounts, [128, 128, 129, 130])
  stock.spend(resource.energy, 30, world.now)
  world.now += 9 * MINUTE_MS
  assert.equal(account(QUIET).stock.amount(resource.energy), 103)
})

test('midnight brings the keys and quests of the new day and leaves the quests of the week', () => {
  const { world, account } = playGame()
  const evening = account(QUIET)
  evening.stock.spend(resource.doomTowerGoldKey, 7, world.now)
  const [daily, weekly] = [1, 2].map(group => evening.quests.find(quest => quest.PeriodicQuestGroupId === group))
  world.now += 3 * HOUR_MS
  const { stock, quests } = account(QUIET)
  assert.equal(stock.amount(resource.doomTowerGoldKey), 10)
  assert.ok(weekly && quests.includes(weekly))
  assert.ok(daily && !quests.includes(daily))
  const renewed = quests.find(quest => quest.PrototypeId === daily.PrototypeId)
  assert.equal(renewed?.TimeDeadlineUtc, '2026-11-26T00:00:00.000Z')
})

test('a lively account is played by its owner, a quiet one only grows', () => {
  const { world, account } = playGame()
  const silverOf = () => [LIVELY, QUIET].map(id => account(id).stock.amount(resource.silver))
  const [livelyBefore, quietBefore] = silverOf() as [number, number]
  world.now += 2 * MINUTE_MS
  const [livelyAfter, quietAfter] = silverOf() as [number, number]
  assert.ok(livelyAfter > livelyBefore)
  assert.equal(quietAfter, quietBefore)
  const campaign = account(LIVELY).quests.find(quest => [110102, 110103].includes(quest.PrototypeId))
  assert.equal(campaign?.StateId, 30)
})

test('an ended client stays away until its process is started anew', () => {
  const { world, game } = playGame()
  const client = game.client(4108) ?? assert.fail()
  client.hasEnded = true
  assert.equal(game.client(4108), null)
  assert.equal(game.clients().length, 4)
  world.scenario = patched(defaultScenario, { clients: { 4108: { startedUtc: '2026-11-24T22:05:00Z' } } })
  assert.equal(game.client(4108)?.startedUtc, '2026-11-24T22:05:00Z')
})

test('an amount in the scenario is set when it is written there and then lives on', () => {
  const { world, account } = playGame()
  world.scenario = patched(defaultScenario, { accounts: { [QUIET]: { stock: { [resource.energy]: 40 } } } })
  assert.equal(account(QUIET).stock.amount(resource.energy), 40)
  world.now += 3 * MINUTE_MS
  assert.equal(account(QUIET).stock.amount(resource.energy), 41)
})
