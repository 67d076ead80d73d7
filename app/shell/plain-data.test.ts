import assert from 'node:assert/strict'
import { test } from 'node:test'
import { decode, encode } from './plain-data.ts'

const values: [string, unknown, unknown?][] = [
  ['nothing', undefined],
  ['null', null],
  ['text that looks like a number of any size', ['~1', '~~', 'a~']],
  ['a whole number that no double holds', { ticks: 638712345678901235n, near: 2 ** 60, text: '~5', none: null }],
  ['an absent member', { kept: 1, absent: undefined }, { kept: 1 }],
]

for (const [name, value, arrives = value] of values)
  test(`${name} crosses`, () => assert.deepEqual(decode(encode(value)), arrives))

test('a cycle is refused', () => {
  const cycle: Record<string, unknown> = { big: 1n }
  cycle.self = cycle
  assert.throws(() => encode(cycle), /circular/)
})
