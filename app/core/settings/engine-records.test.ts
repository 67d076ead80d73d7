import assert from 'node:assert/strict'
import { appendFileSync, closeSync, mkdtempSync, openSync, rmSync, writeFileSync, writeSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import { EngineHistory } from './engine-history.ts'
import { EngineLedger } from './engine-ledger.ts'

const root = mkdtempSync(join(tmpdir(), 'corva-engine-records-'))
after(() => rmSync(root, { recursive: true }))

test('a ledger that is absent, damaged, too large or of another form is no evidence', () => {
  const ledger = new EngineLedger<{ rows: { done: boolean }[] }>(root, '.ledger.json', { maxBytes: 40 })
  const anyDone = (accountId: number) => ledger.ask(accountId, ({ rows }) => rows.some(row => row.done))
  const write = (content: unknown) => writeFileSync(join(root, '7.ledger.json'), JSON.stringify(content))
  assert.equal(anyDone(7), null)
  write({ rows: [{ done: true }] })
  assert.equal(anyDone(7), true)
  write({ rows: [{ done: true }], more: 'than forty bytes of it' })
  assert.equal(anyDone(7), null)
  write({ rows: [null] })
  assert.equal(anyDone(7), null)
  writeFileSync(join(root, '7.ledger.json'), '{')
  assert.equal(anyDone(7), null)
  assert.throws(() => anyDone(0), { message: 'Invalid account ID.' })
})

interface Battle {
  accountId: number
  battleId: string
  result: string
}

const file = join(root, '7.jsonl')
const line = (battleId: string, result: string, accountId = 7) => `${JSON.stringify({ accountId, battleId, result })}\n`

let history: EngineHistory<Battle>
const results = () => history.rows(7).map(({ battleId, result }) => `${battleId} ${result}`)

beforeEach(() => {
  rmSync(file, { force: true })
  history = new EngineHistory<Battle>(root, { key: 'battleId', mismatch: 'Battle history account mismatch.' })
})

test('a history follows its file while the engine writes a line in pieces', () => {
  assert.deepEqual(results(), [])
  writeFileSync(file, `${line('a', 'win')}\n${line('b', 'pending')}`)
  const earlier = history.rows(7)
  const next = Buffer.from(line('c', 'Ünentschieden'))
  for (const piece of [next.subarray(0, 45), next.subarray(45, -1), next.subarray(-1)]) {
    appendFileSync(file, piece)
    results()
  }
  appendFileSync(file, line('b', 'loss'))
  assert.deepEqual(results(), ['a win', 'b loss', 'c Ünentschieden'])
  assert.equal(earlier[1]?.result, 'pending')
})

test('a history that was rewritten is read from its beginning', () => {
  writeFileSync(file, line('a', 'win') + line('b', 'win'))
  results()
  writeFileSync(file, line('a', 'pen') + line('b', 'win'))
  assert.deepEqual(results(), ['a pen', 'b win'])
  writeFileSync(file, line('b', 'win') + line('c', 'win') + line('d', 'win'))
  assert.deepEqual(results(), ['b win', 'c win', 'd win'])
})

test('a faulty line fails every read until it is gone, whatever comes after it', () => {
  const cut = line('b', 'win').slice(0, 20)
  writeFileSync(file, line('a', 'win') + cut)
  assert.deepEqual(results(), ['a win'])
  appendFileSync(file, `\n${line('c', 'win')}`)
  assert.throws(results, SyntaxError)
  appendFileSync(file, line('d', 'win'))
  assert.throws(results, SyntaxError)
  for (const foreign of [line('a', 'win', 8), 'null\n']) {
    writeFileSync(file, foreign + line('b', 'win'))
    assert.throws(results, { message: 'Battle history account mismatch.' })
  }
  writeFileSync(file, line('e', 'win'))
  assert.deepEqual(results(), ['e win'])
})

test('only the new end of a history is read', () => {
  writeFileSync(file, line('a', 'win') + line('b', 'win'))
  results()
  const handle = openSync(file, 'r+')
  writeSync(handle, 'never read again')
  closeSync(handle)
  appendFileSync(file, line('c', 'win'))
  assert.deepEqual(results(), ['a win', 'b win', 'c win'])
})
