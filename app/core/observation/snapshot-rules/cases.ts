import assert from 'node:assert/strict'
import test from 'node:test'
import type { SnapshotEnvelope, ViewIdentity } from '../../../shared/snapshot/snapshot.ts'
import { demoSnapshot } from '../demo-fixtures.ts'
import { validateSnapshot } from '../snapshot-validation.ts'

export const noon = Date.parse('2026-11-13T12:00:00Z')
export const midnight = '2026-11-13T00:00:00Z'

/** Member paths and their new values; `undefined` takes a member away. Upper-case names stand in the client state. */
export type Changes = Record<string, unknown>
/** The sentence that a changed body must draw, or null where it must still pass. */
export type Case = [reason: string | null, changes: Changes]

export function check(title: string, cases: Case[], base: Changes = {}, sample = demoSnapshot(101, 4, noon).snapshot) {
  for (const [reason, changes] of cases)
    test(`${title}: ${JSON.stringify(changes).slice(0, 90)} ${reason ? 'is refused' : 'passes'}`, () => {
      const fault = validateSnapshot(changed(sample, { ...base, ...changes }), sample.pid)
      assert.deepEqual(fault, reason && { code: 'ENGINE_SCHEMA_INVALID', reason })
    })
}

export function changed(sample: SnapshotEnvelope, changes: Changes): unknown {
  const body = structuredClone(sample)
  for (const [path, value] of Object.entries(changes)) {
    const names = path.split('.')
    const last = names.pop() as string
    const start: unknown = /^[A-Z]/.test(path) ? body.state : body
    const owner = names.reduce((part, name) => (part as Changes)[name], start) as Changes
    if (value === undefined) delete owner[last]
    else owner[last] = structuredClone(value)
  }
  return body
}

export const view = (ContextClass: string, State = 1): ViewIdentity => ({
  Key: 1,
  State,
  Visibility: 1,
  ContextClass,
  GrimForestChestRewardType: null,
})
