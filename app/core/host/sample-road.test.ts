import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { LegResult } from '../../shared/observation.ts'
import { blocked } from '../live-arena/live-arena-task.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { LiveArenaObservedSessions } from './live-arena-observed-sessions.ts'
import { createSampleRoad, type Followers } from './sample-road.ts'

function sample({ account = 70 as number | null, startedUtc = 'first', arena = {} as object | null } = {}): LegResult {
  const Account = account && { AccountId: account }
  const state = { Status: 'candidate-state-validated', StartedUtc: startedUtc, Account, Arena: arena }
  return { ok: true, snapshot: { captured_utc: 'now', state } } as unknown as LegResult
}

/** A road over one client. `take` tells who hears of a sample, in order. */
function follow(changes: Partial<Followers> = {}) {
  const calls: string[] = []
  const note =
    <T>(name: string, answer?: T) =>
    (): T => {
      calls.push(name)
      return answer as T
    }
  const store = new ObservationStore('none')
  store.sync([{ pid: 7, phase: 'attached', error: null, port: 5000 }])
  const road = createSampleRoad({
    store,
    demo: false,
    smoke: false,
    actions: {
      journal: { expire: note('pruneJournal') },
      reads: { pending: () => null, finish: note('finishHoldRead') },
      bot: { retireClient: (pid, next) => void calls.push(`retireClient ${pid} ${next?.accountId}`) },
      hosts: { stop: note('stopHost'), recover: note('recoverIdleHost') },
      accounts: {
        isEnabled: () => true,
        isElsewhere: accountId => accountId === 71,
        mode: () => ({ mode: 'paused', pid: 7, sessionId: '', since: '' }),
      },
      pickups: { collect: note('collectPendingRewards') },
      observeClient: note('observeClient'),
    },
    routine: {
      observeClient: note('releasePause'),
      liveArenaSettings: () => null,
      chain: note('chain'),
    },
    liveArena: { resetHolds: note('resetHolds', true), evaluate: note('evaluate'), foreground: () => true },
    autoStart: { observe: note('autoStart'), forget: note('forgetAutoStart') },
    history: {
      dailyKeyUsage: { observe: note('dailyKeyUsage') },
      dailyLiveArenaWins: { observe: note('dailyLiveArenaWins') },
      resources: { observe: note('resources') },
    },
    profiles: { onLoad: note('profiles') },
    syncStartupSquadGear: note('squadGear'),
    runRewardChecks: note('runRewardChecks'),
    ...changes,
  })
  const client = store.clients.get(7) as ObservedClient
  const take = (result: LegResult) => {
    road.observe(client, result)
    road.act(client, result)
    return calls.splice(0)
  }
  return { road, client, take, calls }
}

const followUp = ['observeClient', 'releasePause']
const counted = ['dailyKeyUsage', 'dailyLiveArenaWins']
const work = ['collectPendingRewards', 'runRewardChecks', 'resources', 'chain']

const ways: { name: string; changes?: Partial<Followers>; result: LegResult; expected: string[] }[] = [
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
    ],
  },
  {
    name: 'an account that is started on another client counts for nothing, and resets nothing',
    result: sample({ account: 71 }),
    expected: [
      'retireClient 7 71',
      'squadGear',
      'profiles',
      ...followUp,
      'autoStart',
      'recoverIdleHost',
      ...work.filter(name => name !== 'resources'),
    ],
  },
  {
    name: 'the login screen starts nothing',
    result: sample({ account: null }),
    expected: ['retireClient 7 null', ...followUp],
  },
  {
    name: 'a failed read starts nothing',
    result: { ok: false, code: 'ENGINE_CONNECT_REFUSED', message: 'No connection.' },
    expected: followUp,
  },
  {
    name: 'a smoke run only observes',
    changes: { smoke: true },
    result: sample(),
    expected: ['retireClient 7 70', ...counted, 'profiles', ...followUp],
  },
  {
    name: 'demo mode reaches no game',
    changes: { demo: true, liveArena: null },
    result: sample(),
    expected: ['retireClient 7 70', 'squadGear', ...counted, ...followUp, ...work],
  },
]

for (const { name, changes, result, expected } of ways)
  test(`a sample of ${name}`, () => assert.deepEqual(follow(changes).take(result), expected))

test('Live Arena holds are reset once for each run of the game process, and again after a failure', () => {
  const outcomes: (boolean | Error)[] = [new Error('Locked.'), false, true, true]
  const reset: string[] = []
  const { client, take, road } = follow({
    liveArena: {
      resetHolds({ state }) {
        reset.push(state.StartedUtc ?? '')
        const outcome = outcomes.shift()
        if (outcome instanceof Error) throw outcome
        return outcome === true
      },
      evaluate: () => blocked('Off.'),
      foreground: () => false,
    },
  })
  take(sample())
  assert.ok(client.events.some(({ message }) => message === 'LIVE_ARENA_HOLD_RESET_FAILED: Locked.'))
  for (let times = 0; times < 3; times++) take(sample())
  assert.deepEqual(reset, ['first', 'first', 'first'])
  const startedUtc = 'second'
  take(sample({ startedUtc, arena: { LiveMatchError: 'Unreadable.' } }))
  take(sample({ startedUtc, arena: null }))
  assert.equal(reset.at(-1), 'second')
  road.leave(7, sample({ startedUtc }))
  take(sample({ startedUtc }))
  assert.equal(reset.length, 5)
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
