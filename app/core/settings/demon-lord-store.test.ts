import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { DemonLordStore } from './demon-lord-store.ts'

let root: string
let store: DemonLordStore
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-demon-lord-'))
  store = new DemonLordStore(root)
})
afterEach(() => rmSync(root, { recursive: true }))

const write = (name: string, value: unknown) => writeFileSync(join(root, name), JSON.stringify(value))

const order = [5, 4, 3, 2, 1, 0]
const plain = {
  dailyKeyBudget: 6,
  difficultyOrder: order,
  disabledDifficulties: [],
  useCumulativeDamage: false,
  preResetLockoutEnabled: false,
  preResetLockoutHours: 1,
}

test('a key goes to each difficulty that is on, whatever budget was sent', () => {
  const sent = { difficultyOrder: order, disabledDifficulties: [], dailyKeyBudget: 2, advancedRarePresetId: null }
  assert.deepEqual(store.save(7, sent), plain)
  assert.equal(readFileSync(join(root, '7.settings.json'), 'utf8'), JSON.stringify(plain))
  assert.equal(store.save(7, { ...plain, disabledDifficulties: [0, 3], advancedRarePresetId: 15 }).dailyKeyBudget, 4)
  assert.equal(store.settings(7).advancedRarePresetId, 15)
})

test('a policy from before difficulties could be off has them all on', () => {
  write('7.settings.json', { difficultyOrder: order })
  assert.deepEqual(store.settings(7), plain)
})

for (const change of [
  { difficultyOrder: [5, 4, 3, 2, 1] },
  { difficultyOrder: [5, 4, 3, 2, 1, 1] },
  { disabledDifficulties: [2, 2] },
  { disabledDifficulties: undefined },
  { preResetLockoutHours: 25 },
  { advancedRarePresetId: 0 },
  { accountId: 7 },
])
  test(`a policy with ${JSON.stringify(change)} is refused`, () => {
    assert.throws(() => store.save(7, { ...plain, ...change }), { message: 'Invalid Demon Lord policy.' })
  })

test('weekly settings are checked for each boss, and never replace a file that cannot be read', () => {
  const message = 'Invalid weekly Clan Boss difficulty or Raid preset.'
  const hydra = { difficulty: 3, presetId: 15 }
  assert.deepEqual(store.weeklySettings(7), { hydra: null, chimera: null })
  assert.deepEqual(store.saveWeekly(7, { hydra, chimera: null }), { hydra, chimera: null })
  for (const bad of [
    { hydra: { ...hydra, difficulty: 4 }, chimera: null },
    { hydra: null, chimera: { ...hydra, difficulty: 0 } },
  ])
    assert.throws(() => store.saveWeekly(7, bad), { message })
  write('7.weekly-settings.json', { hydra })
  assert.throws(() => store.saveWeekly(7, { hydra, chimera: null }), { message })
})

const reservation = {
  AccountId: 7,
  AttemptId: 'b',
  Difficulty: 4,
  BossPeriod: '2026-01-05T10:00:00.1234567Z',
  StartedUtc: '2026-01-05T12:00:00Z',
}
const result = { Difficulty: 4, KeysSpent: 1, Damage: 10, Target: 20, TargetMet: false, Reviewed: false }
const miss = { Reservation: reservation, Result: result }
const reviewed = { ...miss, Result: { ...result, Reviewed: true } }
const cumulative = { ...miss, Reservation: { ...reservation, UseCumulativeDamage: true } }
const hold = {
  accountId: 7,
  difficulty: 4,
  keysSpent: 1,
  damage: 10,
  target: 20,
  bossPeriod: '2026-01-05T10:00:00.1234567Z',
  dayStartUtc: null,
  revision: 0,
}
const badLedger = 'Invalid Demon Lord ledger.'
const badHold = 'Invalid Demon Lord ledger hold entry.'

const holds: [what: string, ledger: unknown, expected: object | string | null][] = [
  ['an unreviewed miss', [miss], hold],
  ['an older miss under a fight that counted towards a sum', [miss, cumulative], hold],
  ['reviewed and cleared misses', [reviewed, { ...miss, HoldCleared: true }], null],
  ['a fight without a result', [{ Reservation: reservation, Result: null }], null],
  ['an impossible damage over a sound miss', [miss, { ...miss, Result: { ...result, Damage: -1 } }], badHold],
  ['65 fights', Array(65).fill(reviewed), badLedger],
  ["another account's fight", [miss, { Reservation: { ...reservation, AccountId: 8 } }], badLedger],
]

for (const [what, ledger, expected] of holds)
  test(`hold: ${what}`, () => {
    write('7.demon-lord-fights.json', ledger)
    if (typeof expected === 'string') assert.throws(() => store.readDemonLordHold(7), { message: expected })
    else assert.deepEqual(store.readDemonLordHold(7), expected)
  })

const row = { id: 'b', bossDay: '2026-01-05', startedAt: '2026-01-05T12:00:00Z', difficulty: 4, damage: 10 }
const { BossPeriod, StartedUtc, ...dayOnly } = { ...reservation, AttemptId: 'a', DayStartUtc: '2026-01-04T00:00:00Z' }
const debited = { Reservation: dayOnly, Result: null, Retired: true, HeldDifficulty: 4 }
const badHistory = 'Invalid Demon Lord history entry.'

const histories: [what: string, ledger: unknown[], expected: object[] | string][] = [
  [
    'the newest key first, one of them without a result',
    [debited, { Reservation: reservation }, miss],
    [row, { id: 'a', bossDay: '2026-01-04', startedAt: null, difficulty: 4, damage: null }],
  ],
  ['one attempt twice', [miss, miss], badHistory],
  ['two keys in one fight', [{ ...miss, Result: { ...result, KeysSpent: 2 } }], badHistory],
  ['a key held on another difficulty', [{ ...debited, HeldDifficulty: 3 }], badHistory],
  ['a result without damage', [{ ...miss, Result: { ...result, Damage: null } }], badHistory],
  [
    'a day that no calendar has',
    [{ ...debited, Reservation: { ...dayOnly, DayStartUtc: '2026-02-30T00:00:00Z' } }],
    badHistory,
  ],
]

for (const [what, ledger, expected] of histories)
  test(`history: ${what}`, () => {
    write('7.demon-lord-fights.json', ledger)
    if (typeof expected === 'string') assert.throws(() => store.readDemonLordHistory(7), { message: expected })
    else assert.deepEqual(store.readDemonLordHistory(7), expected)
  })

test('without a ledger nothing is held and no key was spent', () => {
  assert.equal(store.readDemonLordHold(7), null)
  assert.deepEqual(store.readDemonLordHistory(7), [])
})

test('a review counts for its own account and difficulty, and only when it is whole', () => {
  const review = { accountId: 7, difficulty: 5, reviewedAtUtc: '2026-05-01T12:00:00.0010009Z' }
  const read = (changes: object) => {
    write('7.demon-lord-review.json', { ...review, ...changes })
    return store.readDemonLordReview(7, 5)
  }
  assert.equal(store.readDemonLordReview(7, 5), null)
  assert.equal(read({}), Date.parse('2026-05-01T12:00:00.001Z'))
  for (const changes of [
    { accountId: 8 },
    { accountId: '7' },
    { difficulty: 4 },
    { reviewedAtUtc: '2026-05-01T12:00:00+00:00' },
    { note: '' },
  ])
    assert.equal(read(changes), null, JSON.stringify(changes))
})
