import assert from 'node:assert/strict'
import { test } from 'node:test'
import { liveryKeyOrKeep, liveryStyle } from './heraldry.ts'

test('only the key of a livery is one', () => {
  const cases: [unknown, string][] = [
    ['orcs', 'orcs'],
    ['Orcs', 'keep'],
    ['toString', 'keep'],
    [7, 'keep'],
  ]
  for (const [value, expected] of cases) assert.equal(liveryKeyOrKeep(value), expected, String(value))
})

test('a livery finds its fittings in the four-by-four sheet', () => {
  const fitting = (livery: Parameters<typeof liveryStyle>[0]) =>
    (liveryStyle(livery) as Record<string, string> | undefined)?.['--fitting-position']
  assert.equal(fitting('banner-lords'), '0% 0%')
  assert.equal(fitting('lizardmen'), `${100 / 3}% ${100 / 3}%`)
  assert.equal(fitting('argonites'), '100% 100%')
  assert.equal(fitting('keep'), undefined)
})
