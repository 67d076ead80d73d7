import assert from 'node:assert/strict'
import test from 'node:test'
import { utcKey } from './time.ts'

test('stamps compare by time, whatever the length of their fraction', () => {
  assert.equal(utcKey('2026-11-13T12:00:00.5Z'), utcKey('2026-11-13T12:00:00.5000000Z'))
  assert.equal(utcKey('2028-02-29T23:59:59Z'), '2028-02-29T23:59:590000000')
  for (const text of [
    '2026-02-29T00:00:00Z',
    '2026-11-13T24:00:00Z',
    '2026-11-13T12:00:00.Z',
    '2026-11-13T12:00:00+00:00',
  ])
    assert.equal(utcKey(text), null, text)
})
