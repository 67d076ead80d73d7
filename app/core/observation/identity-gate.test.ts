import assert from 'node:assert/strict'
import { test } from 'node:test'
import { authorizeDailyPolicyRequest, type GatedClient, validateDailyPolicyRequest } from './identity-gate.ts'

const now = Date.parse('2027-01-01T12:00:00Z')
const ago = (ms: number) => new Date(now - ms).toISOString()
const identity = { pid: 42, sessionId: 'session', accountId: 7 }

interface Sample {
  phase?: string
  sessionId?: string
  result?: unknown
  sampledAt?: string | null
  pid?: number
  account?: { AccountId: number } | null
  captured?: string
}

function client({ pid = 42, account = { AccountId: 7 }, captured = ago(0), ...record }: Sample = {}): GatedClient {
  const snapshot = { pid, captured_utc: captured, state: { Account: account } }
  return {
    phase: 'attached',
    sessionId: 'session',
    result: { ok: true, snapshot },
    sampledAt: ago(0),
    ...record,
  } as unknown as GatedClient
}

const authorize = (record: GatedClient, options = {}, request: unknown = identity) =>
  authorizeDailyPolicyRequest(request, { clients: new Map([[42, record]]), now, ...options })

for (const [name, request, message] of [
  ['an extra member', { ...identity, more: 1 }, 'Daily policy requests must be exactly {pid, sessionId, accountId}.'],
  ['a missing member', { pid: 42, accountId: 7 }, 'Daily policy requests must be exactly {pid, sessionId, accountId}.'],
  ['a list', [42, 'session', 7], 'Daily policy requests must be exactly {pid, sessionId, accountId}.'],
  ['a pid of 2^31', { ...identity, pid: 2 ** 31 }, 'Daily policy request pid must be an integer in 1..2147483647.'],
  [
    'account and session both wrong',
    { ...identity, accountId: 2 ** 53, sessionId: '' },
    'Daily policy account IDs must be safe positive integers.',
  ],
  [
    'an empty session',
    { ...identity, sessionId: '' },
    'Daily policy request sessionId must be a string of 1..128 characters.',
  ],
] as const)
  test(`a request with ${name} is refused by its form`, () => {
    assert.throws(() => validateDailyPolicyRequest(request), { message })
  })

const stale = (age: string, seconds = 30) =>
  `DAILY_POLICY_SAMPLE_STALE: the last successful sample for PID 42 is ${age} old; policy requests need one fresher than ${seconds}s.`
const staleCapture =
  'DAILY_POLICY_SAMPLE_STALE: the snapshot capture time is missing, stale or in the future; wait for a fresh read.'

for (const [name, record, message, options] of [
  [
    'a detached observer',
    client({ phase: 'detached' }),
    'DAILY_POLICY_CLIENT_NOT_ATTACHED: the observer for PID 42 is "detached", not attached; the policy request is refused.',
  ],
  [
    'a failed last read',
    client({ result: { ok: false } }),
    'DAILY_POLICY_SNAPSHOT_UNAVAILABLE: PID 42 has no successful contract-validated snapshot; the policy request is refused.',
  ],
  [
    'a snapshot of another process',
    client({ pid: 43 }),
    'DAILY_POLICY_IDENTITY_MISMATCH: the validated snapshot reports PID 43, not 42; the policy request is refused.',
  ],
  [
    'another session',
    client({ sessionId: 'next' }),
    'DAILY_POLICY_SESSION_MISMATCH: the observation session does not match this client; the policy request is refused.',
  ],
  [
    'no account',
    client({ account: null }),
    'DAILY_POLICY_ACCOUNT_UNAVAILABLE: the validated snapshot for PID 42 does not identify an account; the policy request is refused.',
  ],
  [
    'another account',
    client({ account: { AccountId: 8 } }),
    'DAILY_POLICY_ACCOUNT_MISMATCH: the validated snapshot for PID 42 observed account 8, not 7; the policy request is refused.',
  ],
  ['a sample received 30 s ago', client({ sampledAt: ago(30_000) }), stale('30s')],
  ['a sample from the future', client({ sampledAt: ago(-5_001) }), stale('-5s')],
  ['a sample of unknown age', client({ sampledAt: null }), stale('an unknown age')],
  ['a sample too old for a shorter window', client({ sampledAt: ago(5_000) }), stale('5s', 5), { freshMs: 5_000 }],
  ['a fresh receipt of an old capture', client({ captured: ago(40_000) }), staleCapture],
  ['a capture from the future', client({ captured: ago(-5_001) }), staleCapture],
] as const)
  test(`${name} is refused`, () => {
    assert.throws(() => authorize(record, options), { message })
  })

test('a fresh read of the named account is admitted up to the last millisecond', () => {
  assert.deepEqual(authorize(client({ sampledAt: ago(29_999), captured: ago(-5_000) })), identity)
  assert.throws(
    () => authorize(client(), {}, { ...identity, pid: 41 }),
    /^Error: DAILY_POLICY_CLIENT_UNKNOWN: no observed client for PID 41;/,
  )
})
