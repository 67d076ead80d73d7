import type { ActionRequest } from '../../shared/action-request.ts'
import type { SnapshotAccount, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import type { Baseline, Change, ExpectedEffect } from './expected-effect.ts'
import type { OperationTarget } from './verdicts.ts'

/** What there is to read before an action starts. */
export interface BaselineFacts {
  request: ActionRequest
  state: SnapshotState
  account: SnapshotAccount | null
}

/** What an action works on, and how the game will show that it did. */
export interface Baselines {
  target: OperationTarget
  /** Absent where the game has no period but the UTC day. */
  periodId?: string | null
  before: Baseline
  expected: ExpectedEffect
}

export type BaselineReader = (facts: BaselineFacts) => Baselines

/** Without a baseline nobody could tell later whether the action took effect. */
export function refuse(reason: string): never {
  throw new Error(`ACTION_OPERATION_RESERVE_FAILED: ${reason}`)
}

export function debit(before: number, amount: number): Change {
  return { before, after: Math.max(0, before - amount) }
}
