import assert from 'node:assert/strict'
import { test } from 'node:test'
import { testRun } from '../runs/test-runs.ts'
import { reconcileAccount } from './action-reconciliation.ts'
import { ACCOUNT, at, SESSION, sampleOf } from './test-operations.ts'

/** When the last sample was taken, and what time it is; the run ended at noon. */
const looks: [what: string, captured: string, now: string, isHeld: boolean][] = [
  ['right after it', '12:00:01', '12:00:02', true],
  ['by a sample from long before its end', '11:59:45', '12:00:02', true],
  ['half a minute later', '12:00:30', '12:00:31', false],
  ['after the clock was set back', '11:40', '11:40:01', false],
]

for (const [what, captured, now, isHeld] of looks)
  test(`a run of an earlier session, looked at ${what}, ${isHeld ? 'withholds its action' : 'withholds nothing'}`, () => {
    const run = testRun({ accountId: ACCOUNT, action: 'market-shards', status: 'succeeded', finishedAt: at('12:00') })
    const { holds } = reconcileAccount({
      accountId: ACCOUNT,
      operations: [],
      snapshot: sampleOf({ captured: at(captured) }),
      runs: [run],
      sessionRuns: [],
      hasProcess: false,
      arenaHistory: [],
      botSession: SESSION,
      now: at(now),
    })
    assert.deepEqual(
      holds.map(({ action }) => action),
      isHeld ? ['market-shards'] : [],
    )
  })
