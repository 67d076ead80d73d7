import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import { actionLabel, entryState, runningRunsFor, runStatusLabel, runsForAccount } from './action-words.ts'

function run(parts: Partial<ActionRun>): ActionRun {
  return { action: 'grim-forest-daily', status: 'not-executed', output: '', ...parts } as ActionRun
}

const forest = (status: string) =>
  `grim-forest: status=${status} action=none code=X account=1 difficulty=- slot=- rotation=- energy=- spentToday=- finish=- result=- bossHeld=false`

const words: [said: string, expected: string][] = [
  [actionLabel('forge-craft'), 'Forge craft'],
  [actionLabel('some-new-action'), 'some-new-action'],
  [runStatusLabel(run({ output: forest('held') })), 'held'],
  [runStatusLabel(run({ output: forest('noop') })), 'not executed'],
  [runStatusLabel(run({ output: forest('held'), action: 'campaign-daily' })), 'not executed'],
  [runStatusLabel(run({ status: 'running' })), 'busy'],
  [entryState(run({})), 'off'],
  [entryState(run({ output: forest('held') })), 'held'],
  [entryState(run({}), { at: '', kind: 'arena-fight', battle: { result: 'loss' } }), 'missed'],
  [entryState(run({}), { at: '', kind: 'doom-tower-boss', result: 'cleared' }), 'done'],
  [entryState(run({}), { at: '', kind: 'arena-refresh' }), 'notice'],
]

for (const [said, expected] of words) test(`says "${expected}"`, () => assert.equal(said, expected))

const runs = [
  run({ id: 'undated', sessionId: 's', accountId: 1, startedAt: 'never' }),
  run({ id: 'old', sessionId: 's', accountId: 1, startedAt: '2026-03-04T10:00:00.000Z', pid: 9, status: 'running' }),
  run({ id: 'new', sessionId: 't', accountId: 1, startedAt: '2026-03-04T11:00:00.000Z', pid: 8, status: 'running' }),
  run({ id: 'twin', sessionId: 't', accountId: 1, startedAt: '2026-03-04T11:00:00.000Z' }),
  run({ id: 'other', sessionId: 't', accountId: 2, startedAt: '2026-03-04T12:00:00.000Z', pid: 7, status: 'running' }),
]
const ids = (found: ActionRun[]) => found.map(({ id }) => id)

test('an account has the runs of its session and of its other sessions, newest first', () => {
  assert.deepEqual(ids(runsForAccount(runs, 's', null)), ['old', 'undated'])
  assert.deepEqual(ids(runsForAccount(runs, 's', 1)), ['new', 'twin', 'old', 'undated'])
})

test('running work belongs to the client or to the account', () => {
  assert.deepEqual(ids(runningRunsFor(runs, 9, null)), ['old'])
  assert.deepEqual(ids(runningRunsFor(runs, 7, 1)), ['old', 'new', 'other'])
})
