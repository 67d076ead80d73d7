import assert from 'node:assert/strict'
import { test } from 'node:test'
import { applyDelta, differenceOf } from './delta.ts'

const event = (n: number) => ({ at: n, message: `event ${n}` })
const [a, b, c, d] = [event(1), event(2), event(3), event(4)]

for (const { name, before, after, most } of [
  { name: 'nothing changed', before: { a: [1, { b: null }] }, after: { a: [1, { b: null }] }, most: 4 },
  {
    name: 'one value deep inside',
    before: { x: { y: [1, 2, 3] }, z: 'long text' },
    after: { x: { y: [1, 9, 3] }, z: 'long text' },
  },
  { name: 'members that came and went', before: { a: 1, b: 2 }, after: { b: 2, c: undefined, d: null } },
  { name: 'another kind of value', before: { a: [1], b: {}, c: null }, after: { a: { 0: 1 }, b: [], c: {} } },
  { name: 'an event before the others, the oldest dropped', before: [b, c, d], after: [a, b, c], most: 90 },
  { name: 'a list that shrinks to nothing and one that grows from it', before: [[1], []], after: [[], [1, 2]] },
  { name: 'a shorter list with the same start', before: [1, 2, 3], after: [1, 2] },
  {
    name: 'names that mean something to objects',
    before: {},
    after: JSON.parse('{"__proto__":1,"constructor":{"a":2}}'),
  },
])
  test(name, () => {
    const text = JSON.stringify(differenceOf(before, after))
    assert.ok(text.length <= (most ?? Number.POSITIVE_INFINITY), text)
    const delta = JSON.parse(text)
    const copy = JSON.parse(JSON.stringify(before))
    assert.deepEqual(delta ? applyDelta(copy, delta) : copy, JSON.parse(JSON.stringify(after)))
  })

test('what did not change stays the same object', () => {
  const before = { changing: { n: 1 }, still: { n: 2 }, list: [{ n: 3 }, { n: 4 }] }
  const after = applyDelta(
    before,
    differenceOf(before, { changing: { n: 5 }, still: { n: 2 }, list: [{ n: 3 }, { n: 6 }] }) as never,
  ) as typeof before
  assert.equal(after.still, before.still)
  assert.equal(after.list[0], before.list[0])
  assert.deepEqual(after.list[1], { n: 6 })
})
