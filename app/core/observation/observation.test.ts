import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import type { LegResult } from '../../shared/observation.ts'
import { ObservationStore, type ObservedClient, type TabState } from './observation.ts'

const folder = mkdtempSync(join(tmpdir(), 'corva-observation-'))
after(() => rmSync(folder, { recursive: true }))

let stores = 0

/** A store with one attached client, whose clock only moves when told. */
function observe() {
  const clock = { now: Date.UTC(2026, 2, 4, 5, 6, 7, 890) }
  let uuids = 0
  const options = { now: () => clock.now, uuid: () => `uuid-${++uuids}` }
  const store = new ObservationStore(join(folder, `recordings-${++stores}`), options)
  store.sync([tab()])
  return { store, clock, client: store.clients.get(7) as ObservedClient }
}

function tab(state: Partial<TabState> = {}): TabState {
  return { pid: 7, phase: 'attached', error: null, port: 5000, ...state }
}

/** A successful read, of which the store looks at little. */
function sample(state: { StartedUtc?: string; Status?: string; Energy?: number } = {}): LegResult {
  const snapshot = { captured_utc: Math.random(), state: { StartedUtc: 'first', Status: 'validated', ...state } }
  return { ok: true, snapshot } as unknown as LegResult
}

const messages = (client: ObservedClient) => client.events.map(event => event.message)

/** Whether the window would see something new. */
function moves(store: ObservationStore, act: () => void): boolean {
  const before = store.version
  act()
  return store.version > before
}

test('an unchanged client is published every four seconds and makes no events', () => {
  const { store, clock, client } = observe()
  assert.ok(moves(store, () => store.complete(client, sample())))
  clock.now += 2000
  assert.ok(!moves(store, () => store.complete(client, sample())))
  clock.now += 2000
  assert.ok(moves(store, () => store.complete(client, sample())))
  clock.now -= 3_600_000
  assert.ok(moves(store, () => store.complete(client, sample())))
  assert.deepEqual(messages(client), [
    'Snapshot received: validated',
    'Client discovered. External read-only observation.',
  ])
})

test('events tell what changed, and a failure once', () => {
  const { store, client } = observe()
  const refused: LegResult = { ok: false, code: 'GONE', message: 'No game.' }
  for (const result of [sample(), sample({ Energy: 5, Status: 'waiting' }), refused, { ...refused }, sample()])
    store.complete(client, result)
  store.fail(client, new Error('Out of order.'))
  store.fail(client, new AggregateError([]))
  assert.deepEqual(messages(client).slice(0, -1), [
    'OBSERVATION_FAILED: AggregateError',
    'OBSERVATION_FAILED: Out of order.',
    'Snapshot received: validated',
    'GONE: No game.',
    'Status, Energy changed',
    'Snapshot received: validated',
  ])
  for (let count = 0; count < 250; count++) store.event(client, 'change', String(count))
  assert.equal(client.events.length, 200)
  assert.equal(client.events[0]?.message, '249')
})

test('another game process behind the pid begins a new session', () => {
  const { store, client } = observe()
  store.complete(client, sample())
  const { sessionId } = client
  store.invalidate(client)
  store.complete(client, sample())
  assert.equal(client.sessionId, sessionId)
  store.complete(client, sample({ StartedUtc: 'second' }))
  assert.notEqual(client.sessionId, sessionId)
  assert.deepEqual(messages(client), ['StartedUtc changed', 'Process identity changed; new observation session.'])
})

test('a client is read once at a time, and a removed client stores nothing', () => {
  const { store, client } = observe()
  assert.equal(store.begin(7), client)
  assert.equal(store.begin(7), null)
  assert.equal(store.begin(8), null)
  store.sync([])
  store.sync([tab()])
  store.complete(client, sample())
  assert.equal(store.clients.get(7)?.result, null)
  assert.equal(client.result, null)
})

test('the mirror follows the tabs, and its version every visible change', () => {
  const { store, client } = observe()
  const error = { code: 'ENGINE', message: 'Ended.' }
  assert.ok(!moves(store, () => store.sync([tab()])))
  assert.ok(moves(store, () => store.sync([tab({ port: null })])))
  assert.ok(moves(store, () => store.sync([tab({ phase: 'detached' }), tab({ pid: 8 })])))
  assert.ok(moves(store, () => store.sync([tab({ phase: 'error', error }), tab({ pid: 8 })])))
  assert.ok(!moves(store, () => store.sync([tab({ phase: 'error', error: { ...error } }), tab({ pid: 8 })])))
  assert.deepEqual(messages(client).slice(0, 2), ['ENGINE: Ended.', 'Observer detached'])
  assert.deepEqual([...store.clients.keys()], [7, 8])
})

test('the window gets the whole workspace, or only the version when it has it already', () => {
  const { store } = observe()
  const first = store.workspaceSnapshot('live', null, null)
  assert.ok(first.changed)
  assert.deepEqual(store.workspaceSnapshot('live', null, first.version), { version: first.version, changed: false })
  assert.ok(store.workspaceSnapshot('live', 'client scan failed: x', first.version).changed)
  assert.ok(store.workspaceSnapshot('live', 'client scan failed: x', 1).changed)
  assert.ok(!('lastWritten' in (first.workspace.clients[0] ?? {})))
})

function readRecording(store: ObservationStore) {
  const files = readdirSync(store.directory).sort()
  const lines = files.map(file => readFileSync(join(store.directory, file), 'utf8').split('\n'))
  for (const part of lines) assert.equal(part.pop(), '')
  return { files, parts: lines.map(part => part.map(line => JSON.parse(line))) }
}

test('a recording holds the baseline, every change, the markers and an unbroken sequence', () => {
  const { store, clock, client } = observe()
  store.complete(client, sample())
  assert.ok(store.setRecording(true, 'live').active)
  store.setRecording(true, 'live')
  store.complete(client, sample())
  store.complete(client, sample())
  clock.now += 30_000
  store.complete(client, sample())
  store.marker(7, ' Here. ')
  store.complete(client, sample({ StartedUtc: 'second' }))
  store.sync([tab({ phase: 'detached' }), tab({ pid: 8 })])
  store.sync([tab({ pid: 8 })])
  assert.ok(!store.setRecording(false, 'live').active)
  store.write({ kind: 'after the end' })

  const { files, parts } = readRecording(store)
  assert.deepEqual(files, ['2026-03-04T05-06-07-890Z-uuid-2-1.jsonl'])
  const lines = parts.flat()
  assert.deepEqual(
    lines.map(line => line.kind),
    [
      'recording-started',
      'sample',
      'sample',
      'sample',
      'marker',
      'client-replaced',
      'sample',
      'client-discovered',
      'observer-status',
      'client-exit',
      'recording-stopped',
    ],
  )
  assert.deepEqual(
    lines.map(line => line.sequence),
    lines.map((_, index) => index + 1),
  )
  const { text, processStartedUtc, sessionId } = lines[4]
  assert.deepEqual(
    { text, processStartedUtc, sessionId },
    { text: 'Here.', processStartedUtc: 'first', sessionId: 'uuid-1' },
  )
  assert.deepEqual(lines[6].deltas, [{ path: 'snapshot.state.StartedUtc', before: 'first', after: 'second' }])
})

test('a full part is followed by the next, without a gap in the sequence', () => {
  const { store } = observe()
  store.setRecording(true, 'demo')
  const text = 'x'.repeat(15 * 1024 * 1024)
  for (let count = 0; count < 3; count++) store.write({ kind: 'large', text })
  store.setRecording(false, 'demo')
  const { parts } = readRecording(store)
  assert.deepEqual(
    parts.map(part => part.map(line => line.sequence)),
    [
      [1, 2, 3],
      [4, 5],
    ],
  )
})

test('a recording that cannot be written stops and says why, and so does a marker', () => {
  const { store } = observe()
  writeFileSync(store.directory, 'in the way')
  const { active, error } = store.setRecording(true, 'live')
  assert.ok(!active)
  assert.match(error ?? '', /^Recording stopped: EEXIST/)
  rmSync(store.directory)

  const markers: [unknown, string][] = [
    [' ', 'Enter a marker of 1 to 500 characters.'],
    [` ${'x'.repeat(500)}`, 'Enter a marker of 1 to 500 characters.'],
    ['Here.', 'Start recording before adding a marker.'],
  ]
  for (const [text, message] of markers) assert.throws(() => store.marker(7, text), { message })
  assert.throws(() => store.marker(8, 'Here.'), { message: 'This client is no longer available.' })

  store.setRecording(true, 'live')
  rmSync(store.directory, { recursive: true })
  assert.throws(() => store.marker(7, 'Here.'), /Recording stopped: ENOENT/)
  assert.ok(!store.workspace('live', null).recording.active)
})
