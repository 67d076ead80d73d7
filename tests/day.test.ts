import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { test } from 'node:test'

test('the last minutes of a day and the first of the next are played as every day must be', () => {
  const piece = ['scripts/day.ts', '--from=23:50', '--hours=0.25', '--no-window']
  const { status, stdout, stderr } = spawnSync(process.execPath, piece, { encoding: 'utf8' })
  assert.equal(status, 0, `${stdout}\n${stderr}`)
})
