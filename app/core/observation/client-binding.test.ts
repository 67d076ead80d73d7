import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { AccountIdentity } from '../../shared/observation.ts'
import { ClientBindings } from './client-binding.ts'
import type { ObservedClient } from './observation.ts'

const identity: AccountIdentity = { pid: 7, sessionId: 'one', accountId: 70 }

const now = new Date().toISOString()

function clientWith({ sessionId = 'one', port = 5000, account = 70, startedUtc = 'monday', digest = 'old' } = {}) {
  const state = { Account: { AccountId: account }, StartedUtc: startedUtc, GameAssemblySha256: digest }
  const result = { ok: true, snapshot: { pid: 7, captured_utc: now, state } }
  return { pid: 7, phase: 'attached', sessionId, port, result, sampledAt: now } as unknown as ObservedClient
}

for (const [name, change, isSame, isSameObserver] of [
  ['nothing', {}, true, true],
  ['the session', { sessionId: 'two' }, false, false],
  ['the account', { account: 71 }, false, false],
  ['the observer', { port: 5001 }, false, false],
  ['the start of the game', { startedUtc: 'tuesday' }, false, true],
  ['the build of the game', { digest: 'new' }, false, true],
] as const)
  test(`a request that waits sees whether ${name} changed`, () => {
    const client = clientWith()
    const bindings = new ClientBindings(new Map([[7, client]]))
    const binding = bindings.admit(identity)
    Object.assign(client, clientWith(change))
    assert.deepEqual([bindings.isCurrent(binding), bindings.isCurrent(binding, ['port'])], [isSame, isSameObserver])
  })

test('a client that left and came back is another one', () => {
  const clients = new Map([[7, clientWith()]])
  const bindings = new ClientBindings(clients)
  const binding = bindings.admit(identity)
  clients.set(7, clientWith())
  assert.throws(() => bindings.confirm(binding, 'It changed.'), { message: 'It changed.' })
  clients.delete(7)
  assert.equal(bindings.isCurrent(binding, []), false)
})

const failed = { ok: false, code: 'GAME_BUSY', message: 'The game is busy.' } as const

for (const [shows, change, counting] of [
  ['the account', {}, [8]],
  ['nothing that can be read', { result: failed }, []],
  ['nothing yet, through a new observer', { result: null }, []],
  ['another account', { result: clientWith({ account: 71 }).result }, [7]],
] satisfies [string, Partial<ObservedClient>, number[]][])
  test(`another client ${counting[0] === 7 ? 'counts' : 'does not count'} while the one that is played shows ${shows}`, () => {
    const played = { ...clientWith(), pid: 8, ...change }
    const clients = new Map([clientWith(), played].map(client => [client.pid, client]))
    const bindings = new ClientBindings(clients, (_, { pid }) => pid !== 8)
    const shown = bindings.showing(70).map(({ pid }) => pid)
    assert.deepEqual(shown, counting)
  })
