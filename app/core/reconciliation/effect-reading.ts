import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { ExpectedEffect } from '../runs/expected-effect.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import type { EvidenceContext } from './evidence-context.ts'

/** What one sample says about the effect of an operation. */
export interface EffectReading {
  /** "unchanged": all is as it was reserved. "missing": something needed was not read, or proves nothing. */
  status: 'confirmed' | 'unchanged' | 'contradictory' | 'missing'
  reason: string
  /** The values that decided. */
  facts: Record<string, unknown>
  /** Nothing was spent and nothing moved on. Balances may have grown meanwhile, which no action does. */
  isUntouched: boolean
}

export interface EffectFacts {
  operation: OperationRecord
  expected: ExpectedEffect
  snapshot: SnapshotEnvelope
  /** The operation's own. */
  account: SnapshotAccount
  context: EvidenceContext
}

export type EffectReader = (facts: EffectFacts) => EffectReading

export function confirmed(reason: string, facts = {}): EffectReading {
  return { status: 'confirmed', reason, facts, isUntouched: false }
}

export function unchanged(reason: string, facts = {}): EffectReading {
  return { status: 'unchanged', reason, facts, isUntouched: true }
}

export function contradictory(reason: string, facts = {}, isUntouched = false): EffectReading {
  return { status: 'contradictory', reason, facts, isUntouched }
}

export function missing(reason: string, facts = {}, isUntouched = false): EffectReading {
  return { status: 'missing', reason, facts, isUntouched }
}
