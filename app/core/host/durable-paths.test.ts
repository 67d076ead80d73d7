import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test } from 'node:test'
import { removeUnfinished } from './durable-paths.ts'

test('what a killed core was writing is gone after the next start, and what the engine wrote stays', t => {
  const profile = mkdtempSync(join(tmpdir(), 'corva-unfinished-'))
  t.after(() => rmSync(profile, { recursive: true }))
  const unfinished = [
    'desktop-actions/42.json.tmp',
    'desktop-actions/operations/42.json.5d0a0b62.tmp',
    'desktop-actions/archive/2026-05-09/42.json.5d0a0b62.tmp',
    'squad-gear/.squads-5d0a0b62.tmp',
    'hero-portraits/10.json.5d0a0b62.tmp',
  ]
  const others = ['campaign/42.background.json.tmp', 'desktop-actions/42.json', 'desktop-actions/operations/42.json']
  for (const name of [...unfinished, ...others]) {
    mkdirSync(dirname(join(profile, name)), { recursive: true })
    writeFileSync(join(profile, name), '')
  }
  removeUnfinished(profile, false)
  const left = readdirSync(profile, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  assert.deepEqual(
    left.map(({ parentPath, name }) => join(parentPath, name)).sort(),
    others.map(name => join(profile, name)),
  )
})
