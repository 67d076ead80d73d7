import assert from 'node:assert/strict'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, test } from 'node:test'
import { migrateLegacyData } from './legacy-copy.ts'

let folder: string
let log: string[]
const copy = (name: string) =>
  migrateLegacyData(join(folder, 'profile', name), join(folder, 'old', name), line => log.push(line))

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corva-legacy-'))
  mkdirSync(join(folder, 'old'))
  log = []
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a folder is copied once and never overwritten', () => {
  mkdirSync(join(folder, 'old', 'forge'))
  writeFileSync(join(folder, 'old', 'forge', '7.json'), 'first')
  assert.equal(copy('absent'), false)
  assert.equal(copy('forge'), true)
  writeFileSync(join(folder, 'old', 'forge', '7.json'), 'second')
  assert.equal(copy('forge'), false)
  assert.equal(readFileSync(join(folder, 'profile', 'forge', '7.json'), 'utf8'), 'first')
  assert.equal(log.length, 1)
})

test('a file is not copied again when its rows were taken over', () => {
  writeFileSync(join(folder, 'old', 'runs.json'), '[]')
  assert.equal(copy('runs.json'), true)
  renameSync(join(folder, 'profile', 'runs.json'), join(folder, 'profile', 'runs.json.imported'))
  assert.equal(copy('runs.json'), false)
})

for (const [journal, unfinished] of [
  ['WAL', ''],
  // More than the cache holds, so that a part of it already stands in the file.
  ['DELETE', 'PRAGMA cache_size = 1; BEGIN; UPDATE days SET day = randomblob(1e5)'],
] as const)
  test(`a database that was left in ${journal} mode comes with what was committed, and nothing else`, () => {
    const old = new DatabaseSync(join(folder, 'old', 'days.sqlite'))
    old.exec(`PRAGMA journal_mode = ${journal}; CREATE TABLE days (day); INSERT INTO days VALUES (zeroblob(1e5))`)
    old.exec(unfinished)
    assert.equal(copy('days.sqlite'), true)
    old.close()
    const copied = new DatabaseSync(join(folder, 'profile', 'days.sqlite'))
    assert.equal(copied.prepare('SELECT day = zeroblob(1e5) AS kept FROM days').get()?.kept, 1)
    copied.close()
  })

test('a copy that breaks off leaves nothing and is made again', () => {
  writeFileSync(join(folder, 'old', 'days.sqlite'), 'rows')
  mkdirSync(join(folder, 'old', 'days.sqlite-wal'))
  writeFileSync(join(folder, 'old', 'days.sqlite-wal', 'x'), '')
  mkdirSync(join(folder, 'profile', 'days.sqlite-wal', 'in the way'), { recursive: true })
  assert.equal(copy('days.sqlite'), false)
  assert.match(log[0] as string, /^resource-history: legacy state migration from .* failed \(.*\); starting fresh at /)
  assert.deepEqual(readdirSync(join(folder, 'profile')), [])
  rmSync(join(folder, 'old', 'days.sqlite-wal'), { recursive: true })
  assert.equal(copy('days.sqlite'), true)
  assert.ok(existsSync(join(folder, 'profile', 'days.sqlite')))
})
