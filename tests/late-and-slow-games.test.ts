import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { resource } from '../app/shared/resources.ts'
import { accountOf } from '../app/shared/snapshot/reading.ts'
import { instantOf, MINUTE_MS } from '../app/shared/time.ts'
import { startTestGame } from '../simulator/test-game.ts'
import { equip } from './day/players.ts'
import { startClock } from './day/start-clock.ts'
import { until } from './support/corvane.ts'

// Slow enough for a battle to take as long as in the game, whatever the machine needs for a process.
await startClock('2026-05-31T09:30Z', 50)
const { WindowlessCore }: typeof import('./support/windowless-core.ts') = await import('./support/windowless-core.ts')

const LASTS_MS = 8 * MINUTE_MS
const DRAGON = { regionId: 206, difficultyId: 9, stageNumber: 20 } as const

test('neither late results nor slow reads of a game keep its account from the dungeons', async t => {
  const late = { effect: 'late', effectAfterMs: 10_000, isUsual: true } as const
  const slow = { answers: { state: { afterMs: 32_000 } } }
  const rich = { stock: { [resource.energy]: 5000 } }
  const game = await startTestGame({
    clients: 4,
    champions: 10,
    scenario: {
      stepMs: 2000,
      clients: { 7003: slow, 7004: slow },
      accounts: { 70001: rich, 70002: rich, 70003: rich, 70004: rich },
      faults: { first: { ...late, account: 70_002 }, second: { ...late, account: 70_004 } },
    },
  })
  t.after(() => game.stop())
  Object.assign(process.env, game.env)
  const core = new WindowlessCore()
  t.after(() => core.stop())

  const shown = async () => (await core.ask('getObservation')).clients.filter(({ result }) => accountOf(result))
  await until(async () => (await shown()).length === 4, 'all accounts', 5 * MINUTE_MS)
  for (const { pid, sessionId, result } of await shown()) {
    const identity = { pid, sessionId, accountId: accountOf(result)?.AccountId ?? 0 }
    await equip(core, identity, { name: '', dungeons: { stages: [DRAGON], dailyEnergyLimit: 5000 } })
    await core.ask('setAccountBotRunning', identity, true)
  }
  const begin = Date.now()
  await wait(LASTS_MS)
  const [usual, withLateResults, ...withSlowReads] = [7001, 7002, 7003, 7004].map(pid => {
    const lines = game.log().filter(line => line.pid === pid && instantOf(line.at) > begin)
    const battles = lines.filter(({ event, text }) => event === 'action' && text?.includes('"dungeon-replay"'))
    return { battles: battles.length, reads: lines.filter(({ leg }) => leg === 'state').length }
  })
  assert.ok(usual && withLateResults)
  const told = JSON.stringify({ usual, withLateResults, withSlowReads })
  assert.ok(withLateResults.battles >= 0.9 * usual.battles, told)
  // Each read shows what came of the last battle, and starts the next; a few start other work.
  for (const { battles, reads } of withSlowReads) assert.ok(battles >= 0.8 * reads, told)
})
