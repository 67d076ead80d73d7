import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { LegResult } from '../../shared/observation.ts'
import type { EngineProcess } from '../engine/engine-process.ts'
import { type ClientTab, newTab } from './client-tabs.ts'
import { ObservationStore } from './observation.ts'
import type { PriorityRead, SampleRoad } from './observation-tick.ts'
import { quietTick } from './test-observation.ts'

const refusedConnection: LegResult = { ok: false, code: 'ENGINE_CONNECT_REFUSED', message: 'No connection.' }

/** Each read gets a turn of the event loop to itself. */
async function severalTurns() {
  for (let turn = 0; turn < 4; turn++) await nextTurn()
}

function sample({ account = 70 as number | null, startedUtc = 'first', arena = {} as object | null } = {}): LegResult {
  const Account = account && { AccountId: account }
  const state = { Status: 'candidate-state-validated', StartedUtc: startedUtc, Account, Arena: arena }
  return { ok: true, snapshot: { captured_utc: 'now', state } } as unknown as LegResult
}

/** A tick over one attached client, whose observer answers when told. `calls` lists who got the sample, in order. */
function observe(road: Partial<SampleRoad> = {}) {
  const calls: string[] = []
  const note = (name: string) => () => void calls.push(name)
  const kills: EngineProcess[] = []
  const observer = (): EngineProcess => {
    const child = { kill: () => kills.push(child) } as unknown as EngineProcess
    return child
  }
  const tab: ClientTab = { ...newTab(7), phase: 'attached', port: 5000, child: observer(), recoveryAttempts: 3 }
  const registry = new Map([[7, tab]])
  const reads: ((result: LegResult) => void)[] = []
  const priority = { pending: null as PriorityRead | null }
  const store = new ObservationStore('none')
  const tick = quietTick(
    store,
    {
      get: pid => registry.get(pid),
      list: () => [...registry.values()],
      isCurrent: (one, child) => registry.get(one.pid) === one && one.child === child,
    },
    {
      read: () => new Promise(resolve => reads.push(resolve)),
      road: {
        prepare: note('prepare'),
        pendingRead: () => priority.pending,
        observe: note('observe'),
        act: note('act'),
        finishRead: note('finishRead'),
        ...road,
      },
    },
  )
  const client = () => store.clients.get(7) ?? assert.fail('There is no client.')
  /** Lets the oldest read answer, and tells who was called from then on. */
  const answer = async (result: LegResult): Promise<string[]> => {
    calls.length = 0
    await severalTurns()
    reads.shift()?.(result)
    await severalTurns()
    return calls.splice(0)
  }
  return { tick, tab, registry, store, client, reads, priority, kills, observer, answer, calls }
}

test('a sample is noted, then acted on; a round of reads is prepared once', async () => {
  const { tick, answer, calls } = observe()
  tick.observeAll()
  assert.deepEqual(calls.splice(0), ['prepare'])
  assert.deepEqual(await answer(sample()), ['observe', 'act', 'finishRead'])
})

test('a client that answers late holds up no other and is not asked twice', async () => {
  const { tick, registry, store, reads, answer } = observe()
  registry.set(8, { ...newTab(8), phase: 'attached', port: 5001 })
  tick.observeAll()
  await severalTurns()
  const [late] = reads.splice(0, 1)
  await answer(sample())
  tick.observeAll()
  await severalTurns()
  assert.equal(reads.length, 1)
  assert.deepEqual([store.clients.get(7)?.result, store.clients.get(8)?.result?.ok], [null, true])
  late?.(sample())
  await severalTurns()
  assert.ok(store.clients.get(7)?.result?.ok)
})

test('an answer after the end goes to nobody', async () => {
  const { tick, answer } = observe()
  tick.observeAll()
  tick.stop()
  assert.deepEqual(await answer(sample()), [])
})

test('the late answer of a replaced observer never shows, and the new one is asked at once', async () => {
  const { tick, tab, client, reads, observer, answer } = observe()
  tick.observeAll()
  await severalTurns()
  tab.child = observer()
  assert.deepEqual(await answer(sample()), [])
  assert.equal(client().result, null)
  assert.equal(reads.length, 1)
  await answer(sample())
  assert.ok(client().result?.ok)
})

test('an observer that refuses the connection is killed, and only that failure kills it', async () => {
  const { tick, tab, kills, answer } = observe()
  tick.observeAll()
  await answer({ ok: false, code: 'ENGINE_BAD_RESPONSE', message: 'Odd.' })
  assert.deepEqual([tab.port, kills.length, tab.recoveryAttempts], [5000, 0, 3])
  tick.observeAll()
  await answer(sample())
  assert.equal(tab.recoveryAttempts, 0)
  tick.observeAll()
  await answer(refusedConnection)
  assert.deepEqual([tab.port, kills], [null, [tab.child]])
})

test('a failing consumer turns the sample into a failure of the client', async () => {
  const { tick, client, answer } = observe({
    observe() {
      throw new Error('No room.')
    },
  })
  tick.observeAll()
  await answer(sample())
  assert.deepEqual(client().result, { ok: false, code: 'OBSERVATION_FAILED', message: 'No room.' })
})

test('a priority read that the sample did not satisfy keeps the client to itself; a newer one is read at once', async () => {
  const { tick, reads, priority, answer } = observe()
  priority.pending = { number: 1 }
  tick.observeAll()
  assert.ok(!(await answer(sample())).includes('act'))
  assert.equal(reads.length, 0)
  tick.observeAll()
  await severalTurns()
  priority.pending = { number: 2 }
  assert.ok((await answer(sample())).includes('act'))
  assert.equal(reads.length, 1)
})
