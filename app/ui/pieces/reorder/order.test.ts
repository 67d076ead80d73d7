import assert from 'node:assert/strict'
import { test } from 'node:test'
import { moveItem, sameOrder } from './order.ts'

test('an item takes the place of its target', () => {
  const cases: [item: string, target: string, expected: string][] = [
    ['A', 'C', 'BCA'],
    ['C', 'A', 'CAB'],
    ['B', 'C', 'ACB'],
  ]
  for (const [item, target, expected] of cases)
    assert.equal(moveItem(['A', 'B', 'C'], item, target).join(''), expected, `${item} to ${target}`)
})

test('a list in which nothing moves is handed back itself', () => {
  const list = ['A', 'B']
  for (const [item, target] of [
    ['A', 'A'],
    ['A', 'X'],
    ['X', 'A'],
  ] as const)
    assert.equal(moveItem(list, item, target), list)
})

test('orders are the same by place and length', () => {
  assert.ok(sameOrder([1, 2], [1, 2]))
  assert.ok(!sameOrder([1, 2], [2, 1]))
  assert.ok(!sameOrder([1], [1, 2]))
})
