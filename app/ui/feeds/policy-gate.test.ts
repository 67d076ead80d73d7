import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ObservedClientView } from '../../shared/observation.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { policyGateReasons } from './policy-gate.ts'

const NOW = Date.parse('2026-05-01T12:00:00Z')
const at = (age: number) => new Date(NOW - age).toISOString()

interface Reading {
  phase?: string
  sampled?: number | null
  captured?: number
  account?: boolean
  pid?: number
}

const cases: { name: string; reading: Reading | null; phase?: string; reasons: string[] }[] = [
  { name: 'a fresh read', reading: {}, reasons: [] },
  {
    name: 'no read of a detached client',
    reading: null,
    phase: 'detached',
    reasons: ['observer is "detached", not attached', 'no contract-validated snapshot yet'],
  },
  { name: 'a read just in time', reading: { sampled: 29_999 }, reasons: [] },
  {
    name: 'a read too old',
    reading: { sampled: 95_000 },
    reasons: ['last successful read was 1m 35s ago — the policy gate needs a read no older than 30s'],
  },
  { name: 'a read of unknown time', reading: { sampled: null }, reasons: ['last read sampled at unknown time'] },
  { name: 'no account', reading: { account: false }, reasons: ['account unidentified in this snapshot'] },
  { name: 'a clock slightly ahead', reading: { captured: -5000 }, reasons: [] },
  { name: 'a clock far ahead', reading: { captured: -5001 }, reasons: ['waiting for a fresh snapshot'] },
  { name: 'an old capture', reading: { captured: 30_000 }, reasons: ['waiting for a fresh snapshot'] },
  { name: 'another process', reading: { pid: 2 }, reasons: ['snapshot belongs to a different client'] },
]

for (const { name, reading, phase = 'attached', reasons } of cases)
  test(`Policy gate: ${name}`, () => {
    const { sampled = 0, captured = 0, account = true, pid = 1 } = reading ?? {}
    const sampledAt = sampled === null ? null : at(sampled)
    const snapshot = { pid, captured_utc: at(captured), state: { Account: account ? {} : null } }
    const client = { pid: 1, phase, sampledAt } as ObservedClientView
    assert.deepEqual(policyGateReasons(client, reading && (snapshot as SnapshotEnvelope), NOW), reasons)
  })
