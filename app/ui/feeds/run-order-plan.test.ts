import assert from 'node:assert/strict'
import { test } from 'node:test'
import { RUN_ORDER_AREAS } from '../../shared/run-order.ts'
import { migrateLegacyRunOrder, needsRunOrderMigration } from './run-order-migration.ts'
import { normalizeRunOrder } from './run-order-plan.ts'

const FLAG = 'corva:run-order:v1:migrated'

test('Any stored plan becomes a whole one', () => {
  const { order, enabled } = normalizeRunOrder({
    order: ['Forge', 'Forge', 'Unknown', 'Demon Lord'],
    enabled: { Forge: true, 'Daily quests': true, 'Demon Lord': 'yes' },
  })
  assert.deepEqual(order.slice(0, 3), ['Forge', 'Demon Lord', 'Daily quests'])
  assert.equal(order.length, RUN_ORDER_AREAS.length)
  assert.deepEqual(
    Object.entries(enabled).filter(([, on]) => on),
    [['Forge', true]],
  )
  assert.deepEqual([Object.keys(enabled).length, 'Daily quests' in enabled], [RUN_ORDER_AREAS.length - 1, false])
  assert.deepEqual(normalizeRunOrder(null).order, RUN_ORDER_AREAS)
})

const storages: { name: string; keys: string[]; needs: boolean; flagged: boolean }[] = [
  { name: 'a stored plan', keys: ['corva:run-order:v1:demo:5'], needs: true, flagged: false },
  { name: 'a plan that was taken over', keys: ['corva:run-order:v1:live:5', FLAG], needs: false, flagged: true },
  {
    name: 'nothing but keys of another form',
    keys: ['corva:run-order:v1:live:0', 'corva:run-order:v1:live:012', 'corva:run-order:v1:test:5'],
    needs: false,
    flagged: true,
  },
]
for (const { name, keys, needs, flagged } of storages)
  test(`Old Run orders in the window’s storage: ${name}`, () => {
    const storage = storageWith(Object.fromEntries(keys.map(key => [key, '1'])))
    assert.deepEqual([needsRunOrderMigration(storage), storage.getItem(FLAG) === '1'], [needs, flagged])
  })

test('Every old plan is offered to the core; one refusal keeps them all for the next start', async t => {
  const warnings = t.mock.method(console, 'warn', () => {})
  const storage = storageWith({
    'corva:run-order:v1:live:7': '{"order":["Forge"]}',
    'corva:run-order:v1:demo:8': 'null',
    'corva:run-order:v1:live:9': 'no plan',
  })
  const offered: unknown[] = []
  let refuses = true
  const importRunOrder = async (demo: boolean, accountId: number, plan: { order: string[] }) => {
    offered.push([demo, accountId, plan.order[0]])
    if (refuses && accountId === 7) throw new Error('Invalid Run Order settings.')
  }
  await migrateLegacyRunOrder(storage, { importRunOrder })
  assert.deepEqual(offered, [
    [false, 7, 'Forge'],
    [true, 8, 'Daily quests'],
  ])
  assert.equal(storage.getItem(FLAG), null)
  assert.equal(warnings.mock.callCount(), 2)

  refuses = false
  await migrateLegacyRunOrder(storage, { importRunOrder })
  assert.equal(storage.getItem(FLAG), '1')
})

function storageWith(entries: Record<string, string>): Storage {
  const items = new Map(Object.entries(entries))
  return {
    get length() {
      return items.size
    },
    key: (index: number) => [...items.keys()][index] ?? null,
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  } as Storage
}
