import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { HOUR_MS, MINUTE_MS } from '../../shared/time.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { ClientAutoStart } from './client-auto-start.ts'

const PID = 101

function open(t: TestContext, stored?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'corva-auto-start-'))
  t.after(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'client-auto-start.json')
  if (stored !== undefined) writeFileSync(file, stored)
  const clock = { date: Date.parse('2026-03-04T12:00:00.000Z'), elapsed: 0 }
  const now = () => clock.date
  const store = new ObservationStore('none', { now })
  store.sync([{ pid: PID, phase: 'attached', error: null }])
  const client = store.clients.get(PID) as ObservedClient
  const started: number[] = []
  const refusals: string[] = []
  const start = ({ accountId }: { accountId: number }) => {
    const refusal = refusals.shift()
    if (refusal) throw new Error(refusal)
    started.push(accountId)
  }
  const autoStart = new ClientAutoStart({ file, store, start, now, elapsed: () => clock.elapsed })
  return {
    clock,
    file,
    client,
    autoStart,
    started,
    refusals,
    /** A new sample of the client, some minutes later. */
    see(minutes = 0) {
      clock.date += minutes * MINUTE_MS
      clock.elapsed += minutes * MINUTE_MS
      store.complete(client, demoSnapshot(PID, 0, clock.date))
      autoStart.observe(client)
    },
  }
}

test('an account is started once, so long after its game was first seen', t => {
  const { see, started, autoStart } = open(t, '5')
  see()
  see(4)
  assert.deepEqual(started, [])
  see(1)
  assert.equal(started.length, 1)
  see(60)
  assert.equal(started.length, 1)
  autoStart.forget(PID)
  see()
  see(5)
  assert.equal(started.length, 2)
})

test('a clock that was set back meanwhile puts off no start', t => {
  const { see, started, clock } = open(t, '5')
  see()
  clock.date -= HOUR_MS
  see(5)
  assert.equal(started.length, 1)
})

test('a new delay counts for games that are started later', t => {
  const { see, started, autoStart, file } = open(t)
  see()
  assert.equal(autoStart.save(15), 15)
  see(60)
  assert.deepEqual(started, [])
  assert.equal(readFileSync(file, 'utf8'), '15')
  for (const delay of [10, '5', null])
    assert.throws(() => autoStart.save(delay), { message: 'Choose Off, 5, 15, 30 or 60 minutes.' })
  assert.equal(autoStart.delayMinutes, 15)
})

test('the operator decides before the delay does', t => {
  const { see, started, autoStart, client } = open(t, '5')
  see()
  autoStart.cancel({ pid: PID, sessionId: client.sessionId, accountId: 1 })
  see(5)
  const [accountId] = started as [number]
  const decisions = [
    () => autoStart.cancel({ pid: PID, sessionId: client.sessionId, accountId }),
    () => autoStart.cancel(),
    () => autoStart.save(0),
  ]
  for (const decide of decisions) {
    autoStart.forget(PID)
    see()
    decide()
    see(5)
    assert.deepEqual(started, [accountId])
  }
})

test('a busy account is tried again, any other refusal is told once', t => {
  const { see, started, refusals, client } = open(t, '5')
  refusals.push('ACTION_ACCOUNT_BUSY: Wait.', 'ACTION_ACCOUNT_ALREADY_STARTED: Elsewhere.')
  const told = () => client.events.filter(({ message }) => message.startsWith('Auto-start'))
  see()
  see(5)
  assert.equal(told().length, 0)
  see()
  see()
  assert.deepEqual(
    told().map(({ message }) => message),
    ['Auto-start refused: ACTION_ACCOUNT_ALREADY_STARTED: Elsewhere.'],
  )
  assert.deepEqual(started, [])
})

test('a damaged setting leaves the start to the operator', t => {
  t.mock.method(console, 'error', () => {})
  for (const text of ['10', 'soon']) assert.equal(open(t, text).autoStart.delayMinutes, 0)
})
