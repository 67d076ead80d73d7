import assert from 'node:assert/strict'
import { test } from 'node:test'
import { at, sampleOf } from '../reconciliation/test-operations.ts'
import { endedRun } from '../rewards/test-clients.ts'
import { backgroundHold } from './gather-facts.ts'

const frame = { runId: 'r', stageId: 15, processStartedUtc: at('06:00'), botSession: 's', periodId: 'p', expected: {} }
const handoff = endedRun('iron-twins', at('11:00'), { background: { action: 'iron-twins', ...frame } })
const nothing = endedRun('multibattle-rewards', at('11:30'), { output: 'multibattle-rewards: idle/no-op' })

const cases: [what: string, captured: string, runs: (typeof handoff)[], mode: string | undefined][] = [
  ['while they may go on', at('11:40'), [handoff], 'account'],
  ['at first when a look finds nothing of them', at('11:34'), [handoff, nothing], 'action'],
  ['no longer than that', at('11:35'), [handoff, nothing], undefined],
  ['nor when the clock was set back since', at('10:00'), [handoff, nothing], undefined],
]

for (const [what, captured, runs, mode] of cases)
  test(`battles that the game fights by itself hold ${mode ?? 'nothing'} ${what}`, () =>
    assert.equal(backgroundHold(runs, handoff.accountId, sampleOf({ captured }))?.mode, mode))
