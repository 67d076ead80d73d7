import assert from 'node:assert/strict'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import type { OperationRecord, ReservationInput } from './operation-record.ts'
import { OperationStore } from './operation-store.ts'
import type { Verdict } from './verdicts.ts'

const ACCOUNT = 42
const NOW = '2026-03-04T12:00:00.000Z'

const input: ReservationInput = {
  action: 'iron-twins',
  target: { key: 'iron-twins:15', stageId: 15 },
  processStartedUtc: '2026-03-04T06:00:00.000Z',
  botSession: 'token',
  pid: 7001,
  periodId: '2026-03-04',
  before: { keys: 2, energy: 40 },
  expected: { resource: { id: 1101, before: 2, after: 1 } },
}

const patch = (verdict: Verdict, reason = 'SEEN') => ({
  status: verdict,
  verdict,
  evidence: { reason, amount: 1 },
  finishedAt: NOW,
})

function open(t: TestContext) {
  const folder = mkdtempSync(join(tmpdir(), 'corva-operations-'))
  t.after(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'operations', `${ACCOUNT}.json`)
  const start = () => new OperationStore(folder, () => Date.parse(NOW))
  return {
    path,
    start,
    store: start(),
    put: (document: unknown) => {
      mkdirSync(join(folder, 'operations'), { recursive: true })
      writeFileSync(path, JSON.stringify(document))
    },
  }
}

test('an operation is on the disk from its reservation to its verdict', async t => {
  const { store, start, path } = open(t)
  assert.deepEqual(store.read(ACCOUNT), [])
  assert.ok(!existsSync(path))
  const { operationId, ...reserved } = store.reserve(ACCOUNT, input)
  const times = { submittedAt: NOW, finishedAt: null, createdAt: NOW, updatedAt: NOW }
  const unsettled = { verdict: null, evidence: null, runId: null }
  assert.deepEqual(reserved, { accountId: ACCOUNT, ...input, status: 'submitted', ...times, ...unsettled })
  await store.stored(ACCOUNT)
  assert.deepEqual(start().read(ACCOUNT), [{ operationId, ...reserved }])
  store.bindRun(ACCOUNT, operationId, 'run')
  store.settle(ACCOUNT, operationId, patch('unknown'))
  store.settle(ACCOUNT, operationId, patch('confirmed'))
  const settled = { operationId, ...reserved, ...patch('confirmed'), runId: 'run' }
  assert.deepEqual(store.read(ACCOUNT), [settled])
  await store.stored(ACCOUNT)
  assert.deepEqual(start().read(ACCOUNT), [settled])
  assert.deepEqual(store.read(ACCOUNT), [settled])
})

const refusals: [what: string, act: (store: OperationStore, id: string) => void, message: RegExp][] = [
  ['an unknown operation', store => store.settle(ACCOUNT, 'x', patch('retired')), /^OPERATION_STORE_NOT_FOUND: /],
  ['another background run', (store, id) => store.bindRun(ACCOUNT, id, 'other'), /already bound to run run;/],
  [
    'a second verdict',
    (store, id) => {
      store.settle(ACCOUNT, id, patch('retired'))
      store.settle(ACCOUNT, id, patch('confirmed'))
    },
    /is already retired; it was not settled again/,
  ],
  [
    'what could not be read back',
    store => store.reserve(ACCOUNT, { ...input, before: { keys: Number.NaN } }),
    /^before contains a non-finite number\.$/,
  ],
]

for (const [what, act, message] of refusals)
  test(`the store refuses ${what}`, async t => {
    const { store } = open(t)
    const { operationId } = store.reserve(ACCOUNT, input)
    store.bindRun(ACCOUNT, operationId, 'run')
    assert.throws(() => act(store, operationId), { message })
    await store.stored(ACCOUNT)
  })

test('a new activation retires what an earlier one left of the same action', async t => {
  const { store } = open(t)
  const left = store.reserve(ACCOUNT, input)
  store.settle(ACCOUNT, left.operationId, patch('unknown'))
  const inGame = store.reserve(ACCOUNT, input)
  store.settle(ACCOUNT, inGame.operationId, patch('pending-game'))
  const other = store.reserve(ACCOUNT, { ...input, action: 'tavern-upgrade' })
  store.reserve(ACCOUNT, { ...input, botSession: 'next' })
  const [first, second, third] = store.read(ACCOUNT)
  assert.equal(first?.status, 'retired')
  assert.deepEqual(first?.evidence, { amount: 1, previousReason: 'SEEN', reason: 'ACTIVATION_REPLACED' })
  assert.equal(second?.status, 'pending-game')
  assert.equal(third?.status, other.status)
  await store.stored(ACCOUNT)
})

const damages: [what: string, damage: (row: OperationRecord) => object, cause: string][] = [
  ['a later version', () => ({ version: 2 }), 'OPERATION_STORE_UNSUPPORTED_VERSION: '],
  ['a version in words', () => ({ version: '1' }), '(version is not an integer)'],
  [
    'another member',
    row => ({ operations: [{ ...row, extra: 1 }] }),
    '(an operation row has missing or unknown members)',
  ],
  ['a verdict too early', row => ({ operations: [{ ...row, verdict: 'confirmed' }] }), 'must carry a null verdict)'],
  [
    'no end',
    row => ({ operations: [{ ...row, ...patch('retired'), finishedAt: null }] }),
    'matching verdict and finishedAt)',
  ],
  ['one row twice', row => ({ operations: [row, row] }), '(duplicate operationId '],
  ['the row of another account', row => ({ operations: [{ ...row, accountId: 7 }] }), 'belongs to another account)'],
  [
    'a day that never was',
    row => ({ operations: [{ ...row, createdAt: '2024-02-30T00:00:00.000Z' }] }),
    '(createdAt must be a strict',
  ],
]

for (const [what, damage, cause] of damages)
  test(`a file with ${what} keeps its bytes and holds only its account`, async t => {
    const { store, put, path } = open(t)
    const row = store.reserve(ACCOUNT, input)
    await store.stored(ACCOUNT)
    put({ version: 1, operations: [row], ...damage(row) })
    const bytes = readFileSync(path, 'utf8')
    for (const act of [() => store.read(ACCOUNT), () => store.reserve(ACCOUNT, input)])
      assert.throws(act, error => (error as Error).message.includes(cause))
    assert.equal(readFileSync(path, 'utf8'), bytes)
    store.reserve(7, input)
    await store.stored(7)
    put({ version: 1, operations: [] })
    assert.deepEqual(store.read(ACCOUNT), [])
  })

test('beyond 512 operations the oldest that are settled are forgotten, never one that is open', async t => {
  const { store, put } = open(t)
  const row = store.reserve(ACCOUNT, input)
  await store.stored(ACCOUNT)
  const operations = Array.from({ length: 519 }, (_, index) => ({
    ...row,
    operationId: `row ${index}`,
    ...(index % 50 === 0 ? patch('confirmed') : {}),
  }))
  put({ version: 1, operations })
  store.reserve(ACCOUNT, input)
  const settled = store.read(ACCOUNT).filter(({ status }) => status === 'confirmed')
  assert.equal(store.read(ACCOUNT).length, 512)
  assert.deepEqual(
    settled.map(({ operationId }) => operationId),
    ['row 400', 'row 450', 'row 500'],
  )
  await store.stored(ACCOUNT)
})
