import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import { lastSettlement } from './area-status.ts'
import { renewJournal } from './journal-mirror.ts'

const account = { pid: 1, sessionId: 's', accountId: 7 }

function run(id: string, changes: Partial<ActionRun> = {}): ActionRun {
  return { id, ...account, action: 'grim-forest-daily', finishedAt: null, output: '', ...changes } as ActionRun
}

test('Runs keep their places, their objects and the lists of their accounts through deltas and full copies', () => {
  const [a, b, c] = [run('a'), run('b'), run('c', { accountId: 8 })]
  const first = renewJournal({ runs: [], byAccount: {} }, { version: 1, changed: true, runs: [a, b] })
  assert.deepEqual(first.byAccount[7], [b, a])
  const changed = run('b', { output: 'done' })
  const second = renewJournal(first, { version: 2, changed: true, upserted: [c, changed], removed: ['a'] })
  assert.deepEqual(second.runs, [changed, c])
  const late = run('d', { accountId: 8 })
  const third = renewJournal(second, { version: 3, changed: true, runs: [run('b', { output: 'done' }), c, late] })
  assert.equal(third.runs[0], changed)
  assert.equal(third.byAccount[7], second.byAccount[7])
  assert.deepEqual(third.byAccount[8], [late, c])
  assert.equal(renewJournal(third, { version: 3, changed: false }), third)
})

test('The last settlement is the newest finished run of the same action, client and account', () => {
  const runs = [
    run('early', { finishedAt: '2026-05-01T10:00:00Z' }),
    run('late', { finishedAt: '2026-05-01T11:00:00Z' }),
    run('running'),
    run('of another', { finishedAt: '2026-05-01T12:00:00Z', accountId: 8 }),
    run('elsewhere', { finishedAt: '2026-05-01T12:00:00Z', action: 'forge-craft' }),
  ]
  assert.equal(lastSettlement(runs, ['grim-forest-daily'], account), 'late')
})
