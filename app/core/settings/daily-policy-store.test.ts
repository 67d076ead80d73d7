import assert from 'node:assert/strict'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, test } from 'node:test'
import { DailyPolicyStore, normalizeStoredPolicy } from './daily-policy-store.ts'

const off = { dailyQuestsEnabled: false, firstObjective: 'tavern-upgrade', arenaFarmingEnabled: false }
const glyphs = (...materialIds: number[]) => ({ gearLevel: 8, materialIds })

let folder: string
let file: string
let store: DailyPolicyStore

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corva-daily-policy-'))
  file = join(folder, 'daily-policy.sqlite')
  store = new DailyPolicyStore(file)
})
afterEach(() => {
  store.close()
  rmSync(folder, { recursive: true })
})

test('an account has everything off until it saves; a choice of glyphs comes with a switch', () => {
  assert.deepEqual(store.settings(7), off)
  const saved = { ...off, glyphEnabled: false, glyphPolicy: glyphs(7011) }
  const answer = store.save(7, { glyphPolicy: glyphs(7011), ...off })
  assert.equal(JSON.stringify(answer), JSON.stringify(saved))
  store.save(7, { ...saved, glyphEnabled: true })
  store.close()
  store = new DailyPolicyStore(file)
  assert.deepEqual(store.settings(7), { ...saved, glyphEnabled: true })
  assert.deepEqual(store.settings(8), off)
})

const glyphSentence = 'Glyph settings require a gear level and one or more unique stat-specific Glyph values.'
for (const [name, value, message] of [
  ['another first objective', { ...off, firstObjective: 'artifact-upgrade' }, 'Invalid daily routine policy.'],
  ['a member too many', { ...off, more: 1, glyphPolicy: glyphs() }, 'Invalid daily routine policy.'],
  ['a gear level of 5', { ...off, glyphPolicy: { gearLevel: 5, materialIds: [7011] } }, glyphSentence],
  ['a glyph that can no longer be chosen', { ...off, glyphPolicy: glyphs(7011, 7017) }, glyphSentence],
] as const)
  test(`a policy with ${name} is not saved`, () => {
    assert.throws(() => store.save(7, value), { message })
    assert.deepEqual(store.settings(7), off)
  })

const { arenaFarmingEnabled, ...beforeArena } = off
for (const [name, stored, expected] of [
  ['from before the Classic Arena', beforeArena, off],
  ['with approvals that are gone', { ...beforeArena, masteryApproval: true, accessoryMaxSilver: 5 }, off],
  [
    'with glyphs of which some are left',
    { ...off, glyphPolicy: glyphs(7017, 7011) },
    { ...off, glyphEnabled: true, glyphPolicy: glyphs(7011) },
  ],
  [
    'with glyphs of which none is left',
    { ...off, glyphPolicy: glyphs(7017) },
    { ...off, glyphEnabled: false, glyphPolicy: null },
  ],
] as const)
  test(`a row ${name} reads in today's form`, () => assert.deepEqual(normalizeStoredPolicy(stored), expected))

test('a row that cannot be trusted holds its account until the next start, and is never replaced', () => {
  store.save(7, off)
  store.save(8, off)
  const other = new DatabaseSync(file)
  const damage = (policy: string) =>
    other.prepare('UPDATE daily_policy SET policy = ? WHERE account_id = 7').run(policy)
  damage('{"accessoryMaxSilver":-1}')
  const message =
    'DAILY_POLICY_DB_ROW_INVALID: The stored policy row for account 7 is invalid (Invalid legacy accessory upgrade silver limit.); the database is held unchanged — repair or remove the file manually; it is never reset or overwritten.'
  assert.throws(() => store.save(7, off), { message })
  damage(JSON.stringify(off))
  assert.throws(() => store.settings(7), { message })
  assert.deepEqual(store.settings(8), off)
  store.close()
  store = new DailyPolicyStore(file)
  assert.deepEqual(store.settings(7), off)
  damage('{')
  assert.throws(
    () => store.settings(7),
    /^Error: DAILY_POLICY_DB_ROW_INVALID: .* \(the stored policy is not JSON \(.+\)\);/,
  )
  other.close()
})
