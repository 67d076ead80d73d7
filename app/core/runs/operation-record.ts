import type { ActionName } from '../../shared/actions.ts'
import { integerIn, inWords, isRecord, nullable, oneOf, rule, type Shape, textOf } from '../../shared/shape.ts'
import { parseUtcIso } from '../../shared/time.ts'
import { boundsFault, MAX_JSON_LENGTH } from './bounded-json.ts'
import type { Baseline, ExpectedEffect } from './expected-effect.ts'
import { type Evidence, type OperationTarget, TERMINAL_VERDICTS, VERDICTS, type Verdict } from './verdicts.ts'

/** "reserved": written down before anything was delivered. "submitted": handed to the engine. Then as its verdict. */
type OperationStatus = 'reserved' | 'submitted' | Verdict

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

/** What each member must be, in the order in which a record is written. */
const members: Record<keyof OperationRecord, Shape<unknown>> = {
  operationId: textIn('operationId'),
  accountId: integerIn(1),
  action: textIn('action'),
  target: objectIn('target'),
  processStartedUtc: instantIn('processStartedUtc'),
  botSession: textIn('botSession'),
  pid: inWords(integerIn(1), 'pid is invalid'),
  periodId: inWords(textOf(0, 256), 'periodId must be a bounded string.'),
  before: objectIn('before'),
  expected: objectIn('expected'),
  status: vocabulary('status', ['reserved', 'submitted', ...VERDICTS]),
  submittedAt: nullable(instantIn('submittedAt')),
  finishedAt: nullable(instantIn('finishedAt')),
  verdict: vocabulary('verdict', [null, ...VERDICTS]),
  evidence: nullable(objectIn('evidence')),
  runId: nullable(textIn('runId')),
  createdAt: instantIn('createdAt'),
  updatedAt: instantIn('updatedAt'),
}

const shapes = Object.entries(members)

/** What makes a value no operation of the account; null when it is one. */
export function operationFault(row: unknown, accountId: number): string | null {
  if (!isRecord(row)) return 'an operation row is not an object'
  if (Object.keys(row).length !== shapes.length || shapes.some(([name]) => !Object.hasOwn(row, name)))
    return 'an operation row has missing or unknown members'
  for (const [name, shape] of shapes) {
    const fault = shape.fault(row[name])
    if (fault) return fault.says(name)
  }
  if (row.accountId !== accountId) return 'an operation row belongs to another account'
  return verdictFault(row as unknown as OperationRecord)
}

/** Nothing more can happen to it. */
export function isSettled({ status }: OperationRecord): boolean {
  return TERMINAL_VERDICTS.has(status)
}

function verdictFault(operation: OperationRecord): string | null {
  const { status, verdict, finishedAt } = operation
  if (status === 'reserved' || status === 'submitted')
    return verdict === null ? null : `status ${status} must carry a null verdict`
  if (!isSettled(operation)) return verdict === status ? null : `status ${status} needs its matching verdict`
  if (verdict === status && finishedAt !== null) return null
  return `terminal status ${status} needs its matching verdict and finishedAt`
}

function textIn(name: string): Shape<string> {
  return inWords(textOf(1, 256), `${name} must be a nonempty bounded string.`)
}

function instantIn(name: string): Shape<string> {
  const isStrict = (value: unknown) => parseUtcIso(value)?.text === value
  return inWords(rule<string>('an instant', isStrict), `${name} must be a strict UTC ISO instant with milliseconds.`)
}

function objectIn(name: string): Shape<object> {
  return {
    fault(value) {
      const fault = isRecord(value) ? (boundsFault(value) ?? lengthFault(value)) : 'must be a plain JSON object'
      return fault === null ? null : { at: '', says: () => `${name} ${fault}.` }
    },
  }
}

function lengthFault(value: object): string | null {
  return JSON.stringify(value).length > MAX_JSON_LENGTH ? 'exceeds its serialized bound' : null
}

function vocabulary(name: string, words: (string | null)[]): Shape<string | null> {
  const known = oneOf(...words)
  return {
    fault: value => known.fault(value) && { at: '', says: () => `${name} ${value} is not in the vocabulary` },
  }
}
