/*
 * Measures how long `reconcileAccount` takes for an account with many open operations and long run
 * outputs. The same facts serve every call, so the first call shows the cost of a cold start and
 * the later ones the usual cost.
 */
import type { ActionRun } from '../../shared/action-runs.ts'
import { OPERATION_ACTIONS } from '../../shared/actions.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { testRun } from '../runs/test-runs.ts'
import type { AccountFacts } from './account-pass.ts'
import { reconcileAccount } from './action-reconciliation.ts'
import { ACCOUNT, at, NOON, operationOf, SESSION, sampleOf } from './test-operations.ts'

const HOLDS = 20
const RUNS = 300
const OUTPUT = 64_000
const BATTLES = 5000
const ROUNDS = 200

/** An account that has played all day, with much that is still open. */
export async function bench() {
  const actions = [...OPERATION_ACTIONS]
  // Run and operation with the same index share id and action, so the first 20 of the 300 runs
  // belong to the open operations and the rest are ballast.
  const operations = Array.from({ length: HOLDS }, (_, index) => {
    const action = actions[index % actions.length] as OperationRecord['action']
    return operationOf(action, { operationId: `${index}`, target: { key: `${action}:${index}` }, runId: 'r' })
  })
  const line = 'desktop-action: one of the many lines that the engine prints about its work\n'
  const runs: ActionRun[] = Array.from({ length: RUNS }, (_, index) => {
    const action = actions[index % actions.length] as OperationRecord['action']
    const ended = { startedAt: at('11:56'), finishedAt: at('11:58') }
    // As one piece, the way it comes from the journal.
    const output = Buffer.from(`${index}\n`.padEnd(OUTPUT, line)).toString()
    return testRun({ accountId: ACCOUNT, operationId: `${index}`, action, status: 'succeeded', output, ...ended })
  })
  const battle = {
    accountId: ACCOUNT,
    opponentId: 5,
    result: 'win',
    startedAt: at('01:00'),
    finishedAt: at('01:01'),
  } as const
  const facts: AccountFacts = {
    accountId: ACCOUNT,
    operations: operations.map(operation => ({ ...operation, expected: { questId: 5, points: 3 } })),
    snapshot: sampleOf(),
    runs,
    sessionRuns: runs,
    hasProcess: false,
    arenaHistory: Array.from({ length: BATTLES }, (_, index) => ({ ...battle, battleId: `${index}` })),
    botSession: SESSION,
    now: NOON,
  }
  // Has to come before any other call, or it would no longer be the first.
  const first = timeOf(() => reconcileAccount(facts))
  const held = reconcileAccount(facts).holds.length
  // If operations were settled instead of held, the times would describe less work than the name
  // promises.
  if (held !== HOLDS) throw new Error(`Only ${held} operations are held.`)
  // Sorted as numbers, since a plain `sort` compares text; index 100 of 200 is then the median.
  const times = Array.from({ length: ROUNDS }, () => timeOf(() => reconcileAccount(facts))).sort((a, b) => a - b)
  return [
    {
      name: `A look at ${HOLDS} open operations over ${RUNS} long runs, in ms`,
      ratio: times[ROUNDS / 2] ?? 0,
      atMost: 2,
    },
    { name: 'The first such look, in ms', ratio: first, atMost: 20 },
  ]
}

function timeOf(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
