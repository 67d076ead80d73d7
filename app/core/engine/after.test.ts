import assert from 'node:assert/strict'
import { test } from 'node:test'
import { after } from './after.ts'

test('what fails in its time is reported, and ends nothing else', async t => {
  const reported = new Promise(resolve => t.mock.method(console, 'error', (...said: unknown[]) => resolve(said.at(-1))))
  const failure = new Error('full')
  after(0, () => {
    throw failure
  })
  assert.equal(await reported, failure)
})
