import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { LegResult, ObservedClientView } from '../../shared/observation.ts'
import { clientDisplayName, describeClientStatus } from './client-status.ts'

const now = Date.parse('2026-03-04T12:00:00Z')

function client(parts: Partial<ObservedClientView>): ObservedClientView {
  return { pid: 42, phase: 'attached', result: null, sampledAt: null, ...parts } as ObservedClientView
}

function read(Status: string, DisplayName: string | null = null): LegResult {
  return { ok: true, snapshot: { state: { Status, Account: { DisplayName } } } } as LegResult
}

const failed: LegResult = { ok: false, code: 'ENGINE_CONNECT_REFUSED', message: 'refused' }
const validated = read('candidate-state-validated')
const ago = (ms: number) => new Date(now - ms).toISOString()

const cases: [client: Partial<ObservedClientView>, badge: string][] = [
  [{ phase: 'spawning' }, 'warn spawning'],
  [{ phase: 'detached', result: failed }, 'warn engine detached, stale'],
  [{ phase: 'error' }, 'error spawn failed'],
  [{ result: failed }, 'error ENGINE_CONNECT_REFUSED'],
  [{}, 'warn no snapshot yet'],
  [{ result: validated, sampledAt: 'never' }, 'warn sampled at unknown time, stale'],
  [{ result: validated, sampledAt: ago(5000) }, 'ok reading'],
  [{ result: validated, sampledAt: ago(-2000) }, 'ok reading'],
  [{ result: validated, sampledAt: ago(5001) }, 'warn stale · 5s old, stale'],
  [{ result: validated, sampledAt: ago(65_000) }, 'warn stale · 1m 05s old, stale'],
  [{ result: read('waiting-for-game-module'), sampledAt: ago(0) }, 'warn waiting for game module'],
  [{ result: read('layout-unknown'), sampledAt: ago(0) }, 'error layout unknown'],
]

for (const [parts, badge] of cases)
  test(`a client reads: ${badge}`, () => {
    const { tone, label, stale } = describeClientStatus(client(parts), now)
    assert.equal(`${tone} ${label}${stale ? ', stale' : ''}`, badge)
  })

test('a client without a name is called by its process id', () => {
  assert.equal(clientDisplayName(client({ result: failed })), 'Raid 42')
  assert.equal(clientDisplayName(client({ result: validated })), 'Raid 42')
  assert.equal(clientDisplayName(client({ result: read('', '') })), 'Raid 42')
})
