import assert from 'node:assert/strict'
import { test } from 'node:test'
import { monthAfter, monthKey, weeksOf } from './calendar.ts'

const months: [year: number, month: number, blanks: number, days: number][] = [
  [2026, 5, 0, 30],
  [2026, 1, 6, 28],
  [2028, 1, 1, 29],
]

for (const [year, month, blanks, days] of months)
  test(`${monthKey({ year, month })} begins after ${blanks} blank cells and has ${days} days`, () => {
    const cells = weeksOf({ year, month }).flat()
    assert.equal(
      cells.findIndex(cell => cell !== null),
      blanks,
    )
    assert.equal(cells.filter(cell => cell !== null).length, days)
    assert.equal(
      cells.findLast(cell => cell !== null),
      `${monthKey({ year, month })}-${days}`,
    )
  })

test('Before January comes December of the year before', () => {
  assert.deepEqual(monthAfter({ year: 2026, month: 0 }, -1), { year: 2025, month: 11 })
})
