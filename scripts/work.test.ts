import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { onceAmongAll } from './work.mjs'

const folder = mkdtempSync(join(tmpdir(), 'corvane-work-'))
process.chdir(folder)
after(() => {
  process.chdir('/')
  rmSync(folder, { recursive: true })
})

test('of several that need the same work, the first that can does it and the others wait', async () => {
  let attempts = 0
  let done = false
  const need = () =>
    onceAmongAll(
      'work',
      () => done,
      async () => {
        await new Promise(setImmediate)
        if (++attempts === 1) throw new Error('no network')
        done = true
      },
    )
  const outcomes = await Promise.allSettled([need(), need(), need()])
  assert.deepEqual(
    outcomes.map(outcome => outcome.status),
    ['rejected', 'fulfilled', 'fulfilled'],
  )
  assert.equal(attempts, 2)
  assert.deepEqual(readdirSync('.'), [])
})

test('work that a killed process left half done is taken over', async () => {
  writeFileSync('.work.tmp', '2147483647')
  let done = false
  await onceAmongAll(
    'work',
    () => done,
    async () => {
      done = true
    },
  )
  assert.ok(done)
})
