/*
 * Tests how session records are saved, checked on reading and trimmed. Each test works in its own
 * temporary folder, and some write the session file directly to get around the checks made on
 * saving. The shared record is valid as it stands, so a damaged case needs just one altered detail
 * to bring out its fault.
 */
import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import { SessionFiles } from './session-files.ts'
import { checkedRecord, emptyDay, emptyRecord, type LiveArenaRecord, withoutOldDays } from './session-record.ts'

const day = '2026-01-01'
const journey: LiveArenaJourney = {
  accountId: 1,
  dayKey: day,
  matchId: 'm',
  phase: 'result',
  startedAtMs: 1,
  startTokens: 5,
  observedAtMs: 2,
  revision: 3,
  pending: null,
  turns: [],
  outcome: 'win',
  selfPickCount: 5,
  opponentPickCount: 5,
}
/**
 * Agrees with the journey above: match m is listed once, one fight is counted, and its result
 * repeats the outcome and observedAtMs. Changing one side alone makes the record inconsistent.
 */
const ledger = { fights: 1, losses: 0, tokens: 1, matches: ['m'], results: { m: { outcome: 'win', observedAtMs: 2 } } }
const record = { version: 1, accountId: 1, days: { [day]: ledger }, journey } as unknown as LiveArenaRecord

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corva-sessions-'))
  // Must be the name that SessionFiles gives to account 1, since the tests read and replace this
  // file behind its back.
  file = join(folder, '6b86b273ff34fce19d6b804eff5a3f5747ada4eaa22f1d49c01e52ddb7875b4b.session.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a record comes back as it was saved, also in other lines, and nothing else lies beside it', () => {
  const files = new SessionFiles(folder)
  assert.equal(files.read(1), null)
  files.save(1, record)
  assert.deepEqual(files.read(1), record)
  // Indentation changes the bytes but not the values, so the checksum must not depend on the
  // layout of the file.
  writeFileSync(file, JSON.stringify(JSON.parse(readFileSync(file, 'utf8')), null, 2))
  assert.deepEqual(files.read(1), record)
  assert.equal(readdirSync(folder).length, 1)
})

/**
 * The checksum covers the compact JSON of the record, so key order counts. Passing a second
 * argument replaces it with one that does not match.
 */
const sealed = (value: object, checksum = createHash('sha256').update(JSON.stringify(value)).digest('hex')) => ({
  record: value,
  checksum,
})

/**
 * Apart from the first two, these contents carry a matching checksum, so it is the check of the
 * values that must fail. The ledger cases have 2 losses in 1 fight, then 2 matches for 1 fight; a
 * later one lists match m under two days.
 */
const damages: [fault: string, content: unknown][] = [
  ['Empty session record', null],
  ['Invalid account record', sealed(record, 'another')],
  ['Invalid account record', sealed({ ...record, accountId: 2 })],
  ['Invalid account record', sealed({ ...record, days: {} })],
  ['Invalid daily ledger', sealed({ ...record, days: { [day]: { ...ledger, losses: 2 } } })],
  ['Invalid daily ledger', sealed({ ...record, days: { [day]: { ...ledger, matches: ['m', 'n'] } } })],
  [
    'Invalid recorded Live Arena result',
    sealed({ ...record, days: { [day]: { ...ledger, results: { n: ledger.results.m } } } }),
  ],
  ['Invalid settled match', sealed({ ...record, days: { [day]: ledger, '2026-01-02': ledger } })],
  ['Missing journey or lobby checkpoint', sealed({ ...record, journey: null })],
  ['Invalid journey', sealed({ ...record, journey: { ...journey, startTokens: 0 } })],
  ['Inconsistent settlement', sealed({ ...record, journey: { ...journey, outcome: null } })],
  ['Inconsistent settlement', sealed({ ...record, journey: { ...journey, phase: 'battle' } })],
]
for (const [index, [fault, content]] of damages.entries())
  test(`damage ${index + 1} is told, and stays as it is: ${fault}`, () => {
    const text = JSON.stringify(content)
    writeFileSync(file, text)
    assert.throws(() => new SessionFiles(folder).read(1), { message: fault })
    // Reading must neither repair nor remove a damaged file.
    assert.equal(readFileSync(file, 'utf8'), text)
  })

test('a link, a folder and an oversized file are never read', () => {
  const files = new SessionFiles(folder)
  // The target does not exist. If the link were followed, the file would look absent and read
  // could answer null, as it does for an account never saved.
  symlinkSync(join(folder, 'nowhere'), file)
  assert.throws(() => files.read(1), { message: 'Invalid session file' })
  // Without this, the next write would go through the link and create its target instead.
  rmSync(file)
  writeFileSync(file, '')
  // Grows the empty file to one byte above 8 MiB without writing any content.
  truncateSync(file, 8 * 1024 * 1024 + 1)
  assert.throws(() => files.read(1), { message: 'Invalid session file' })
  assert.throws(() => new SessionFiles(file), { message: 'Replay session directory must be a directory' })
})

test('a record that could not be read again leaves the saved one as it is', () => {
  const files = new SessionFiles(folder)
  files.save(1, record)
  // This one turn fills 8 MiB by itself, so the record around it must exceed the bound.
  const turns = ['x'.repeat(8 * 1024 * 1024)]
  assert.throws(() => files.save(1, { ...record, journey: { ...journey, turns } }), /exceeds bound/)
  assert.throws(() => files.save(1, { ...record, days: {} }), /Invalid account record/)
  assert.deepEqual(files.read(1), record)
})

test('an account that is new has a record that can be read, and a match without a result gets one', () => {
  assert.deepEqual(checkedRecord(sealed(emptyRecord(1)), 1), emptyRecord(1))
  // The result is filled in from the journey, which has the same match, outcome and observedAtMs;
  // hence the expected value is the full record.
  const { results, ...earlier } = ledger
  assert.deepEqual(checkedRecord(sealed({ ...record, days: { [day]: earlier } }), 1), record)
})

test('only the days of the last fifty matches are kept, and the one that is played', () => {
  // Twenty matches a day: the two newest days hold 40, the third passes fifty with 60 and is still
  // kept whole, and the fourth is dropped.
  const dayOf = (name: string) => ({
    ...emptyDay,
    matches: Array.from({ length: 20 }, (_, index) => `${name} ${index}`),
  })
  const days = Object.fromEntries(['01', '02', '03', '04', '05'].map(date => [`2026-01-${date}`, dayOf(date)]))
  // The order of the keys is compared too, newest day first. The journey's day is kept even when
  // it is older than the days that fill the fifty.
  const kept = (dayKey: string) =>
    Object.keys(withoutOldDays({ ...record, days, journey: { ...journey, dayKey } }).days).map(date => date.slice(-2))
  assert.deepEqual(kept('2026-01-05'), ['05', '04', '03'])
  // Fifty matches were played while the clock was ahead.
  assert.deepEqual(kept('2026-01-01'), ['05', '04', '03', '01'])
})
