import assert from 'node:assert/strict'
import { test } from 'node:test'
import { changes, deepEqual } from './changes.ts'

const cases: { name: string; before: unknown; after: unknown; paths: string[] }[] = [
  {
    name: 'nothing for equal values',
    before: { a: [{ b: Number.NaN }] },
    after: { a: [{ b: Number.NaN }] },
    paths: [],
  },
  { name: 'the whole value at first', before: null, after: { ok: true }, paths: [''] },
  { name: 'old members before new ones', before: { b: 1, a: 1 }, after: { c: 1, a: 2 }, paths: ['b', 'a', 'c'] },
  { name: 'a list as one value', before: { a: { l: [1, 2, 3] } }, after: { a: { l: [3, 2, 1] } }, paths: ['a.l'] },
  {
    name: 'no member that moves by itself',
    before: { captured_utc: 1, state: { Modules: [1], AsOfUtc: 1 } },
    after: { captured_utc: 2, state: { Modules: [2], AsOfUtc: 2 } },
    paths: ['state.AsOfUtc'],
  },
  {
    name: 'no reading time of the arena inbox',
    before: { snapshot: { state: { Account: { ArenaInbox: { AsOfUtc: 1, Items: [] } } } } },
    after: { snapshot: { state: { Account: { ArenaInbox: { AsOfUtc: 2, Items: [1] } } } } },
    paths: ['snapshot.state.Account.ArenaInbox.Items'],
  },
  {
    name: 'what a recovered read replaces',
    before: { ok: false, code: 'X', message: 'x' },
    after: { ok: true, snapshot: {} },
    paths: ['ok', 'code', 'message', 'snapshot'],
  },
]
for (const { name, before, after, paths } of cases) {
  test(`changes show ${name}`, () =>
    assert.deepEqual(
      changes(before, after).map(change => change.path),
      paths,
    ))
}

test('a change tells both values, null for an absent one, and no more than a hundred are told', () => {
  assert.deepEqual(changes({ a: 1 }, { b: 2 }), [
    { path: 'a', before: 1, after: null },
    { path: 'b', before: null, after: 2 },
  ])
  const many = Object.fromEntries(Array.from({ length: 150 }, (_, index) => [`m${index}`, index]))
  assert.equal(changes(many, {}).length, 100)
})

test('values are equal whatever the order of their members, never by the lack of one', () => {
  assert.ok(deepEqual({ a: 1, b: [null] }, { b: [null], a: 1 }))
  const unequal: [unknown, unknown][] = [
    [{ a: 1 }, { a: 1, b: 1 }],
    [{ a: 1, b: 1 }, { a: 1 }],
    [{ a: undefined }, { b: undefined }],
    [[], {}],
    [null, {}],
    [0, null],
  ]
  for (const [one, other] of unequal) assert.ok(!deepEqual(one, other), JSON.stringify([one, other]))
})
