import assert from 'node:assert/strict'
import { test } from 'node:test'
import { resource } from '../app/shared/resources.ts'
import { cursedCityDefaults } from '../app/shared/settings/cursed-city.ts'
import { accountOf } from '../app/shared/snapshot/reading.ts'
import { startTestGame } from '../simulator/test-game.ts'
import { until } from './support/corvane.ts'
import { WindowlessCore } from './support/windowless-core.ts'

const ACCOUNT = 70_001

test('of two clients that show an account, the one on which it is played is asked about it', async t => {
  const game = await startTestGame({
    clients: 2,
    champions: 10,
    scenario: {
      clients: { 7002: { account: ACCOUNT } },
      // Without keys, the routine has to ask whether the city has other work.
      accounts: { [ACCOUNT]: { stock: { [resource.cursedCityKey]: 0 } } },
    },
  })
  t.after(() => game.stop())
  Object.assign(process.env, game.env)
  const core = new WindowlessCore()
  t.after(() => core.stop())
  const shown = async () => (await core.ask('getObservation')).clients.filter(({ result }) => accountOf(result))
  await until(async () => (await shown()).length === 2, 'both clients')
  const sessionId = (await shown()).find(({ pid }) => pid === 7002)?.sessionId ?? ''
  await core.ask('setAccountBotRunning', { pid: 7002, sessionId, accountId: ACCOUNT }, true)

  await core.ask('saveCursedCitySettings', ACCOUNT, { ...cursedCityDefaults, enabled: true })
  await core.ask('getCursedCityStatus', ACCOUNT)
  await core.ask('getGrimForestStatus', ACCOUNT)
  await core.ask('getSquadGearArea', ACCOUNT, 'classic-arena')
  const asked = (question: string) =>
    game.log().flatMap(({ leg, query, name, pid }) => (`${name}${leg}${query}`.includes(question) ? [pid] : []))
  await until(() => asked('quests=1').length > 0, 'the question of the routine')
  for (const question of ['cursed-city-status', 'grim-forest-status', 'squad-gear-inspect'])
    assert.deepEqual([question, ...new Set(asked(question))], [question, 7002])

  // At its login screen it shows nothing that the other one could contradict.
  game.change({ clients: { 7002: { account: null } } })
  await until(async () => (await shown()).length === 1, 'the login screen')
  await core.ask('getCursedCityStatus', ACCOUNT)
  await core.ask('getSquadGear', ACCOUNT)
  assert.equal(asked('cursed-city-status').at(-1), 7001)
})
