import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  formatAge,
  formatClock,
  formatCount,
  formatCountdown,
  formatLocalDateTime,
  formatMillions,
  formatShortCountdown,
} from './figures.ts'

const cases: [written: string | null, expected: string | null][] = [
  [formatAge(59_999), '59s'],
  [formatAge(60_000), '1m 00s'],
  [formatAge(4_500_000), '75m 00s'],
  [formatCount(null), '—'],
  [formatCount(2n ** 63n), (2n ** 63n).toLocaleString()],
  [formatMillions(null), '—'],
  [formatMillions(999), '0.00M'],
  [formatMillions(1_234_567), '1.23M'],
  [formatClock('soon'), 'soon'],
  [formatLocalDateTime(''), null],
  [formatLocalDateTime('soon'), 'soon'],
  [formatCountdown(90_061_000), '25:01:01'],
  [formatCountdown(1), '00:00:01'],
  [formatCountdown(-5000), '00:00:00'],
  [formatShortCountdown(5_400_000), '90:00'],
]

for (const [written, expected] of cases) test(`writes ${expected}`, () => assert.equal(written, expected))

test('the time of day has two digits for each part', () => {
  assert.match(formatClock('2026-03-04T05:06:07Z'), /\d{2}\D\d{2}\D07/)
})
