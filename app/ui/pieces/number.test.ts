import assert from 'node:assert/strict'
import { test } from 'node:test'
import { stepped, wholeNumber } from './number.ts'

test('only whole numbers within their bounds are taken', () => {
  const bounds = { min: 0, max: 100 }
  const cases: [string, number | null][] = [
    ['0', 0],
    ['100', 100],
    ['007', 7],
    ['101', null],
    ['-1', null],
    ['', null],
    ['1.5', null],
    ['1e1', null],
  ]
  for (const [text, expected] of cases) assert.equal(wholeNumber(text, bounds), expected, text)
})

test('steps land on round values and stop at the bounds', () => {
  const bounds = { min: 1, max: 2500 }
  const cases: [value: number, step: number, expected: number][] = [
    [7, 1, 8],
    [1000, 1000, 2000],
    [1234, 1000, 2000],
    [1234, -1000, 1000],
    [1000, -1000, 1],
    [2000, 1000, 2500],
    [9000, -1000, 2500],
  ]
  for (const [value, step, expected] of cases) assert.equal(stepped(value, step, bounds), expected, `${value} ${step}`)
})
