import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { LegResult, ObservationWorkspace, ObservedClientView } from '../../shared/observation.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { renewWorkspace } from './workspace-mirror.ts'

const FAILED: LegResult = { ok: false, code: 'ENGINE_TIMEOUT', message: 'No answer.' }

function read(accountId: number, silver = 5): LegResult {
  const Account = { AccountId: accountId, DisplayName: `Account ${accountId}`, Silver: silver, Balances: [1, 2] }
  return { ok: true, snapshot: { state: { Account } } as unknown as SnapshotEnvelope }
}

function client(pid: number, result: LegResult, sessionId = 'first'): ObservedClientView {
  return { pid, sessionId, phase: 'attached', error: null, result, sampledAt: null, events: [] } as never
}

function workspace(...clients: ObservedClientView[]): ObservationWorkspace {
  return { mode: 'live', scanError: null, recording: { active: false, directory: '', error: null }, clients }
}

test('A client stays the same object until something about it changes, and so does each of its parts', () => {
  const before = renewWorkspace(null, workspace(client(1, read(10)), client(2, read(20))))
  const after = renewWorkspace(before, workspace(client(2, read(20)), client(1, read(10, 6))))
  const [second, first] = after.clients
  assert.equal(second, before.clients[1])
  assert.notEqual(first, before.clients[0])
  assert.equal(first?.identity, before.clients[0]?.identity)
  assert.equal(first?.events, before.clients[0]?.events)
})

const successors: { name: string; next: ObservedClientView; known: [number?, string?, number?] }[] = [
  { name: 'a failed read forgets nothing', next: client(1, FAILED), known: [10, 'Account 10', 5] },
  { name: 'another account takes over', next: client(1, read(11)), known: [11, 'Account 11', 5] },
  { name: 'another session starts unknown', next: client(1, FAILED, 'next'), known: [undefined, 'Raid 1', undefined] },
]
for (const { name, next, known } of successors)
  test(`Whose client it is: ${name}`, () => {
    const before = renewWorkspace(null, workspace(client(1, read(10))))
    const [after] = renewWorkspace(before, workspace(next)).clients
    assert.deepEqual([after?.identity?.accountId, after?.name, after?.stocks?.Silver], known)
  })
