import assert from 'node:assert/strict'
import { test } from 'node:test'
import { arenaOpponentId, classicExcludedOpponents, holdKeysFrom, withheldByHold } from './operation-hold-scope.ts'

const keysOfHolds: [hold: Parameters<typeof holdKeysFrom>[0][number], keys: string[]][] = [
  [{ action: 'demon-lord-daily', targetStageId: 0 }, ['demon-lord-daily:stage:0']],
  [{ action: 'doom-tower-progression', targetStageId: -1 }, ['doom-tower-progression:*']],
  [{ action: 'doom-tower-progression', targetStageId: 2.5 }, ['doom-tower-progression:*']],
  [
    { action: 'classic-arena-farm', targetStageId: 4242 },
    ['classic-arena-farm:stage:4242', 'classic-arena-farm:opponent:4242'],
  ],
  [{ action: '*', targetKey: 'quest:7' }, ['*']],
]

for (const [hold, keys] of keysOfHolds)
  test(`a hold of ${JSON.stringify(hold)} makes ${keys.join(' and ')}`, () =>
    assert.deepEqual([...holdKeysFrom([hold])], keys))

const forest = 'grim-forest:3:1:2:team'
const withheld: [
  hold: Parameters<typeof holdKeysFrom>[0][number],
  row: Parameters<typeof withheldByHold>[0],
  is: boolean,
][] = [
  [{ action: '*' }, { action: 'iron-twins' }, true],
  [{ action: '*' }, { action: 'shop-rewards' }, false],
  [
    { action: 'classic-arena-farm', targetKey: 'classic-arena:opponent:77' },
    { action: 'classic-arena-farm', targetOpponentId: 77 },
    true,
  ],
  [
    { action: 'grim-forest-daily', targetKey: forest },
    { action: 'grim-forest-daily', targetKey: 'grim-forest-daily' },
    false,
  ],
  [{ action: 'grim-forest-daily', targetKey: 'grim-forest-daily' }, { action: 'grim-forest-daily' }, true],
  [{ action: 'iron-twins', targetStageId: 15 }, { action: 'iron-twins' }, false],
  [{ action: 'iron-twins' }, { action: 'iron-twins', targetStageId: 15 }, true],
]

for (const [hold, row, is] of withheld)
  test(`${JSON.stringify(hold)} ${is ? 'withholds' : 'leaves free'} ${JSON.stringify(row)}`, () =>
    assert.equal(withheldByHold(row, holdKeysFrom([hold])), is))

test('excluded opponents are distinct, ascending and at most 64', () => {
  const held = (ids: number[]) => ids.map(id => ({ action: 'classic-arena-farm', targetOpponentId: id }))
  assert.deepEqual(classicExcludedOpponents(held([4, 9]), [9, 0, 3.5, 9]), [4, 9])
  assert.deepEqual(classicExcludedOpponents(held(Array.from({ length: 70 }, (_, index) => 70 - index))).at(-1), 64)
})

test('an explicit opponent wins over the one that the key names', () => {
  assert.equal(arenaOpponentId('classic-arena:opponent:5', 8), 8)
  assert.equal(arenaOpponentId('classic-arena:opponent:007', 0), 7)
  assert.equal(arenaOpponentId('classic-arena:opponent:12x', -3), null)
})
