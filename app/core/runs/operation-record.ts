import type { ActionName } from '../../shared/actions.ts'
import type { Baseline, ExpectedEffect } from './expected-effect.ts'
import type { Evidence, OperationTarget, Verdict } from './verdicts.ts'

/** "reserved": written down before anything was delivered. "submitted": handed to the engine. Then as its verdict. */
export type OperationStatus = 'reserved' | 'submitted' | Verdict

/** What is written down before an action that costs something reaches the engine. */
export interface ReservationInput {
  action: ActionName
  target: OperationTarget
  /** Start of the game process. */
  processStartedUtc: string
  /** The token of the account's activation. */
  botSession: string
  pid: number
  /** The period of the game to which the effect belongs. */
  periodId: string
  /** What the game showed. */
  before: Baseline
  /** What it will show when the action took effect. */
  expected: ExpectedEffect
}

/** One durable operation of an account. */
export interface OperationRecord extends ReservationInput {
  operationId: string
  accountId: number
  status: OperationStatus
  submittedAt: string | null
  finishedAt: string | null
  verdict: Verdict | null
  evidence: Evidence | null
  /** The background run of the game that carries it on. */
  runId: string | null
  createdAt: string
  updatedAt: string
}
