import assert from 'node:assert/strict'
import { test } from 'node:test'
import { canonical } from './canonical.ts'
import { arenaUtc, parseUtcIso, toIso } from './time.ts'

const stamps: [text: string, canonical: string | null][] = [
  ['2028-02-29T10:00:00.5Z', '2028-02-29T10:00:00.500Z'],
  ['2027-01-01T10:00:00.9999999Z', '2027-01-01T10:00:00.999Z'],
  ['2027-01-01T10:00:00Z', '2027-01-01T10:00:00.000Z'],
  ['2027-02-29T10:00:00Z', null],
  ['2100-02-29T10:00:00Z', null],
  ['2027-04-31T10:00:00Z', null],
  ['2027-01-01T24:00:00Z', null],
  ['2027-01-01T10:00:60Z', null],
  ['2027-01-01T10:00:00.12345678Z', null],
  ['2027-01-01t10:00:00z', null],
]

for (const [text, expected] of stamps)
  test(`${text} reads as ${expected}`, () => assert.equal(parseUtcIso(text)?.text ?? null, expected))

test('other forms convert where they name an instant', () => {
  assert.equal(toIso('2027-01-01T10:00:00+02:00'), '2027-01-01T08:00:00.000Z')
  assert.equal(toIso(0), '1970-01-01T00:00:00.000Z')
  for (const nothing of ['', null, undefined, Number.NaN, 'soon', {}]) assert.equal(toIso(nothing), null)
  assert.equal(arenaUtc('2027-01-01T10:00:00+00:00')?.text, '2027-01-01T10:00:00.000Z')
})

test('canonical text ignores the order of members, not that of a list', () => {
  assert.equal(canonical({ b: [1, { d: null, c: 'x' }], a: true }), '{"a":true,"b":[1,{"c":"x","d":null}]}')
  assert.notEqual(canonical([1, 2]), canonical([2, 1]))
})
