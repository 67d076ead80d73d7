import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { instantOf } from '../../shared/time.ts'
import { testRun } from '../runs/test-runs.ts'
import type { AccountFacts } from './account-pass.ts'
import { reconcileAccount } from './action-reconciliation.ts'
import { followSight } from './still-to-come.ts'
import { ACCOUNT, at, SESSION, sampleOf } from './test-operations.ts'

/** When the last sample was taken, and what time it is; the run ended at noon. */
const looks: [what: string, captured: string, now: string, isHeld: boolean][] = [
  ['right after it', '12:00:01', '12:00:02', true],
  ['by a sample from long before its end', '11:59:45', '12:00:02', true],
  ['half a minute later', '12:00:30', '12:00:31', false],
  ['after the clock was set back', '11:40', '11:40:01', false],
]

const runOf = (action: ActionName, end: string) =>
  testRun({ accountId: ACCOUNT, action, status: 'succeeded', finishedAt: at(end) })

function heldActions(runs: ActionRun[], captured: string, facts: Partial<AccountFacts> = {}) {
  const { holds } = reconcileAccount({
    accountId: ACCOUNT,
    operations: [],
    snapshot: sampleOf({ captured: at(captured) }),
    runs,
    sessionRuns: [],
    hasProcess: false,
    arenaHistory: [],
    botSession: SESSION,
    now: at(captured),
    ...facts,
  })
  return holds.map(({ action }) => action)
}

for (const [what, captured, now, isHeld] of looks)
  test(`a run of an earlier session, looked at ${what}, ${isHeld ? 'withholds its action' : 'withholds nothing'}`, () => {
    const held = heldActions([runOf('market-shards', '12:00')], captured, { now: at(now) })
    assert.deepEqual(held, isHeld ? ['market-shards'] : [])
  })

test('while the machine sleeps the game shows nothing, even when it wakes for a moment in between', () => {
  const runs = [runOf('forge-craft', '11:59'), runOf('market-shards', '12:00')]
  const instant = (time: string) => instantOf(at(time))
  const slept = followSight(undefined, instant('12:00:10'), instant('13:00'))
  const sleptAgain = followSight(slept, instant('13:00:10'), instant('14:00'))
  assert.equal(followSight(sleptAgain, instant('14:00'), instant('14:00:01')), sleptAgain)
  assert.deepEqual(heldActions(runs, '14:00:20', { unseen: sleptAgain }), ['market-shards'])
  assert.deepEqual(heldActions(runs, '14:00:31', { unseen: sleptAgain }), [])
})

test('a battle that the first sample shows was begun by the last run that cost anything', () => {
  const runs = [
    runOf('market-shards', '08:00'),
    runOf('dungeon-replay', '12:00'),
    // Looked for a way out, and cost nothing.
    runOf('return-bastion', '12:01'),
  ]
  const battle = { after: '', seenAt: at('12:05'), restAt: '' }
  assert.deepEqual(heldActions(runs, '12:05', { battle }), ['dungeon-replay'])
  const next = runOf('forge-craft', '12:05:10')
  assert.deepEqual(heldActions([...runs, next], '12:05:20', { battle, sessionRuns: [next] }), ['dungeon-replay'])
})
