import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { RUN_ORDER_AREAS } from '../../shared/run-order.ts'
import { PlaytimeRewardsStore } from './playtime-rewards-store.ts'
import { QuestRewardsStore } from './quest-rewards-store.ts'
import { AccountRewardSettingsStore } from './reward-settings-store.ts'
import { RunOrderStore } from './run-order-store.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-opt-ins-'))
})
afterEach(() => rmSync(root, { recursive: true }))

const put = (name: string, content: unknown) => writeFileSync(join(root, name), JSON.stringify(content))

test('rewards are collected only where that was switched on, hourly gifts unless switched off', () => {
  assert.deepEqual(new AccountRewardSettingsStore(root).settings(7), { collectRewards: false })
  assert.deepEqual(new QuestRewardsStore(root).settings(7), {
    daily: false,
    weekly: false,
    monthly: false,
    advanced: false,
  })
  const playtime = new PlaytimeRewardsStore(root)
  assert.equal(playtime.collectRewards(), true)
  assert.deepEqual(readdirSync(root), [])
  playtime.save({ collectRewards: false })
  assert.equal(playtime.collectRewards(), false)
  put('settings.json', { collectRewards: 1 })
  assert.throws(() => playtime.collectRewards(), { message: 'Invalid playtime reward settings.' })
  for (const value of [[], { collectRewards: 'yes' }, { collectRewards: true, more: 1 }])
    assert.throws(() => playtime.save(value), { message: 'Invalid playtime reward settings.' })
})

const older = RUN_ORDER_AREAS.filter(area => area !== 'Forge')

test('a Run order from before the Forge has it last, until the next save writes all areas', () => {
  const store = new RunOrderStore(root)
  assert.deepEqual(store.settings(7), { order: RUN_ORDER_AREAS, enabled: {} })
  put('7.json', { accountId: 7, order: older, enabled: { 'Demon Lord': true } })
  const plan = store.settings(7)
  assert.deepEqual(plan, { order: [...older, 'Forge'], enabled: { 'Demon Lord': true } })
  assert.deepEqual(store.importLegacy(7, { order: RUN_ORDER_AREAS, enabled: {} }), plan)
  store.save(7, plan)
  assert.equal(readFileSync(join(root, '7.json'), 'utf8'), JSON.stringify({ accountId: 7, ...plan }))
  put('8.json', { accountId: 7, ...plan })
  const message = 'Saved Run Order could not be loaded: Stored account ID does not match.'
  assert.throws(() => store.settings(8), { message })
})

for (const [name, plan] of [
  ['without the Forge', { order: older, enabled: {} }],
  ['with an area twice', { order: [...older, 'Demon Lord'], enabled: {} }],
  ['that switches the daily quests', { order: RUN_ORDER_AREAS, enabled: { 'Daily quests': true } }],
  ['that switches an unknown area', { order: RUN_ORDER_AREAS, enabled: JSON.parse('{"__proto__":true}') }],
  ['with a switch that is neither on nor off', { order: RUN_ORDER_AREAS, enabled: { Forge: 1 } }],
] as const)
  test(`a Run order ${name} is not saved`, () => {
    assert.throws(() => new RunOrderStore(root).save(7, plan), { message: 'Invalid Run Order settings.' })
    assert.deepEqual(readdirSync(root), [])
  })
