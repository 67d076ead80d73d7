import assert from 'node:assert/strict'
import { test } from 'node:test'
import { adoptUnchanged } from './changes.ts'

const cases: { name: string; before: unknown; after: unknown; paths: string[] }[] = [
  {
    name: 'nothing for equal values',
    before: { a: [{ b: 1 }] },
    after: { a: [{ b: 1 }] },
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
      adoptUnchanged(before, after).map(change => change.path),
      paths,
    ))
}

test('a change tells both values, null for an absent one, and no more than a hundred are told', () => {
  assert.deepEqual(adoptUnchanged({ a: 1 }, { b: 2 }), [
    { path: 'a', before: 1, after: null },
    { path: 'b', before: null, after: 2 },
  ])
  const many = Object.fromEntries(Array.from({ length: 150 }, (_, index) => [`m${index}`, index]))
  assert.equal(adoptUnchanged(many, {}).length, 100)
})

test('what says the same is the same object afterwards, and nothing else', () => {
  const sample = () => ({ captured_utc: 1, still: { a: [1], b: null as null | object }, list: [{ id: 1 }, { id: 2 }] })
  const before = sample()
  const after = { ...sample(), captured_utc: 2 }
  after.list = [{ id: 1 }, { id: 3 }, { id: 2 }]
  const expected = structuredClone(after)
  adoptUnchanged(before, after)
  assert.deepEqual(after, expected)
  assert.equal(after.still, before.still)
  assert.equal(after.list[0], before.list[0])
  assert.notEqual(after.list, before.list)
})

test('values are equal whatever the order of their members, never by the lack of one', () => {
  const wrapped = (one: unknown, other: unknown) => adoptUnchanged([one], [other]).length === 0
  assert.ok(wrapped({ a: 1, b: [null] }, { b: [null], a: 1 }))
  const unequal: [unknown, unknown][] = [
    [{ a: 1 }, { a: 1, b: 1 }],
    [{ a: 1, b: 1 }, { a: 1 }],
    [{ a: undefined }, { b: undefined }],
    [[], {}],
    [null, {}],
    [0, null],
    [[1], [1, 2]],
  ]
  for (const [one, other] of unequal) assert.ok(!wrapped(one, other), JSON.stringify([one, other]))
})
