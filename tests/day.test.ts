import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { test } from 'node:test'

const games = [
  ['a game that shows at once what was done', 0],
  ['a game that shows it four seconds late', 4],
] as const

for (const [what, late] of games)
  test(`in ${what}, the last minutes of a day and the first of the next are played as every day must be`, () => {
    const piece = ['scripts/day.ts', '--from=23:50', '--hours=0.25', `--late=${late}`, '--no-window']
    const { status, stdout, stderr } = spawnSync(process.execPath, piece, { encoding: 'utf8' })
    assert.equal(status, 0, `${stdout}\n${stderr}`)
  })
