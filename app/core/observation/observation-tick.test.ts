import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { LegResult } from '../../shared/observation.ts'
import type { EngineProcess } from '../engine/engine-process.ts'
import { type ClientTab, newTab } from './client-tabs.ts'
import { LiveArenaObservedSessions } from './live-arena-observed-sessions.ts'
import { ObservationStore } from './observation.ts'
import type { HoldRead, TickServices } from './observation-tick.ts'
import { quietTick } from './test-observation.ts'

const refusedConnection: LegResult = { ok: false, code: 'ENGINE_CONNECT_REFUSED', message: 'No connection.' }

function sample({ account = 70 as number | null, startedUtc = 'first', arena = {} as object | null } = {}): LegResult {
  const Account = account && { AccountId: account }
  const state = { Status: 'candidate-state-validated', StartedUtc: startedUtc, Account, Arena: arena }
  return { ok: true, snapshot: { captured_utc: 'now', state } } as unknown as LegResult
}

/** A tick over one attached client, whose observer answers when told. `calls` lists who got the sample, in order. */
function observe(services: Partial<TickServices> = {}) {
  const calls: string[] = []
  const note =
    <T>(name: string, answer?: T) =>
    (): T => {
      calls.push(name)
      return answer as T
    }
  const kills: EngineProcess[] = []
  const observer = (): EngineProcess => {
    const child = { kill: () => kills.push(child) } as unknown as EngineProcess
    return child
  }
  const tab: ClientTab = { ...newTab(7), phase: 'attached', port: 5000, child: observer(), recoveryAttempts: 3 }
  const registry = new Map([[7, tab]])
  const reads: ((result: LegResult) => void)[] = []
  const holdRead = { pending: null as HoldRead | null }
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
      actions: {
        pruneJournal: note('pruneJournal'),
        pendingHoldRead: () => holdRead.pending,
        finishHoldRead: note('finishHoldRead'),
        retireClient: (pid, { accountId }) => calls.push(`retireClient ${pid} ${accountId}`),
        recoverIdleHost: note('recoverIdleHost'),
        accountEnabled: () => true,
        accountMode: () => 'paused',
        collectPendingRewards: note('collectPendingRewards'),
      },
      routine: {
        cancelReplacedResumes: note('cancelReplacedResumes'),
        observeClient: note('observeClient'),
        liveArenaSettings: () => null,
        chain: note('chain'),
      },
      liveArena: {
        resetHolds: note('resetHolds', true),
        evaluate: note('evaluate'),
        foreground: () => true,
      },
      autoStart: { observe: note('autoStart') },
      dailyKeyUsage: { observe: note('dailyKeyUsage') },
      dailyLiveArenaWins: { observe: note('dailyLiveArenaWins') },
      resources: { observe: note('resources') },
      profiles: { onLoad: note('profiles') },
      syncStartupSquadGear: note('squadGear'),
      runRewardChecks: note('runRewardChecks'),
      ...services,
    },
  )
  const client = () => store.clients.get(7) ?? assert.fail('There is no client.')
  /** Lets the oldest read answer, and tells who was called from then on. */
  const answer = async (result: LegResult): Promise<string[]> => {
    calls.length = 0
    await nextTurn()
    reads.shift()?.(result)
    await nextTurn()
    await nextTurn()
    return calls.splice(0)
  }
  return { tick, tab, registry, store, client, reads, holdRead, kills, observer, answer, calls }
}

const followUp = ['cancelReplacedResumes', 'observeClient']
const counted = ['dailyKeyUsage', 'dailyLiveArenaWins']
const work = ['collectPendingRewards', 'runRewardChecks', 'resources', 'chain']
const demo = { demoTabs: () => [{ pid: 7, phase: 'attached' as const, error: null }], demoSnapshot: () => sample() }

const fanOuts: { name: string; services?: Partial<TickServices>; result: LegResult; expected: string[] }[] = [
  {
    name: 'an account goes to everyone, in this order',
    result: sample(),
    expected: [
      'retireClient 7 70',
      'squadGear',
      'resetHolds',
      ...counted,
      'profiles',
      ...followUp,
      'autoStart',
      'recoverIdleHost',
      'evaluate',
      ...work,
      'finishHoldRead',
    ],
  },
  {
    name: 'the login screen starts nothing',
    result: sample({ account: null }),
    expected: ['retireClient 7 null', ...followUp, 'finishHoldRead'],
  },
  { name: 'a failed read starts nothing', result: refusedConnection, expected: [...followUp, 'finishHoldRead'] },
  {
    name: 'a smoke run only observes',
    services: { smoke: true },
    result: sample(),
    expected: ['retireClient 7 70', ...counted, 'profiles', ...followUp, 'finishHoldRead'],
  },
  {
    name: 'demo mode reaches no game',
    services: { demo, liveArena: null },
    result: sample(),
    expected: ['retireClient 7 70', 'squadGear', ...counted, ...followUp, ...work, 'finishHoldRead'],
  },
]
for (const { name, services, result, expected } of fanOuts) {
  test(`a sample of ${name}`, async () => {
    const { tick, answer, calls } = observe(services)
    tick.observeAll()
    assert.deepEqual(calls.splice(0), ['pruneJournal', 'cancelReplacedResumes'])
    assert.deepEqual(await answer(result), expected)
  })
}

test('a client that answers late holds up no other and is not asked twice', async () => {
  const { tick, registry, store, reads, answer } = observe()
  registry.set(8, { ...newTab(8), phase: 'attached', port: 5001 })
  tick.observeAll()
  await nextTurn()
  const [late] = reads.splice(0, 1)
  await answer(sample())
  tick.observeAll()
  await nextTurn()
  assert.equal(reads.length, 1)
  assert.deepEqual([store.clients.get(7)?.result, store.clients.get(8)?.result?.ok], [null, true])
  late?.(sample())
  await nextTurn()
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
  await nextTurn()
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
    profiles: {
      onLoad() {
        throw new Error('No room.')
      },
    },
  })
  tick.observeAll()
  await answer(sample())
  assert.deepEqual(client().result, { ok: false, code: 'OBSERVATION_FAILED', message: 'No room.' })
})

test('a priority read that the sample did not satisfy keeps the client to itself; a newer one is read at once', async () => {
  const { tick, reads, holdRead, answer } = observe()
  holdRead.pending = { number: 1 }
  tick.observeAll()
  assert.ok(!(await answer(sample())).includes('chain'))
  assert.equal(reads.length, 0)
  tick.observeAll()
  await nextTurn()
  holdRead.pending = { number: 2 }
  assert.ok((await answer(sample())).includes('chain'))
  assert.equal(reads.length, 1)
})

test('Live Arena holds are reset once for each run of the game process, and again after a failure', async () => {
  const outcomes: (boolean | Error)[] = [new Error('Locked.'), false, true, true]
  const reset: string[] = []
  const { tick, client, answer } = observe({
    liveArena: {
      resetHolds({ state }) {
        reset.push(state.StartedUtc ?? '')
        const outcome = outcomes.shift()
        if (outcome instanceof Error) throw outcome
        return outcome === true
      },
      evaluate: () => {},
      foreground: () => false,
    },
  })
  const startedUtc = 'second'
  const samples = [
    {},
    {},
    {},
    {},
    { startedUtc, arena: { LiveMatchError: 'Unreadable.' } },
    { startedUtc, arena: null },
  ]
  for (const seen of samples) {
    tick.observeAll()
    await answer(sample(seen))
    if (reset.length === 1)
      assert.ok(client().events.some(({ message }) => message === 'LIVE_ARENA_HOLD_RESET_FAILED: Locked.'))
  }
  assert.deepEqual(reset, ['first', 'first', 'first', 'second'])
})

test('one run of the game process is remembered for each account, of the last 64 accounts', () => {
  const sessions = new LiveArenaObservedSessions()
  for (let account = 1; account <= 64; account++) sessions.remember(account, 'first')
  sessions.remember(1, 'second')
  assert.ok(!sessions.has(1, 'first') && sessions.has(12, 'first'))
  sessions.remember(65, 'first')
  assert.ok(!sessions.has(2, 'first') && sessions.has(1, 'second'))
  sessions.forget(1, 'first')
  assert.ok(sessions.has(1, 'second'))
})
