import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun, BackgroundFrame, BackgroundResolutionFrame } from '../../shared/action-runs.ts'
import type { DoomTowerBackground, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { liveClientContradictsHandoff, pendingBackgroundHandoff, pendingIronTwinsRefill } from './background-runs.ts'
import { testRun } from './test-runs.ts'

const ACCOUNT = 42
const STARTED = '2026-03-04T06:00:00.000Z'
const ENDED = '2026-03-04T11:00:00.000Z'

function handedOff(runId: string, parts: Partial<BackgroundFrame> = {}, run: Partial<ActionRun> = {}): ActionRun {
  const frame = { action: 'iron-twins', runId, stageId: 7, processStartedUtc: STARTED, botSession: 's', periodId: 'p' }
  const background = { ...frame, expected: {}, ...parts } as BackgroundFrame
  return testRun({ action: background.action, status: 'succeeded', finishedAt: ENDED, background, ...run })
}

function resolved(runId: string, parts: Partial<BackgroundResolutionFrame> = {}, run: Partial<ActionRun> = {}) {
  const frame = { action: 'multibattle-rewards', runId, stageId: 7, status: 'collected', accounting: 'settled' }
  const backgroundResolution = { ...frame, cause: null, ...parts } as BackgroundResolutionFrame
  return testRun({ action: 'multibattle-rewards', status: 'succeeded', backgroundResolution, ...run })
}

const allSettled = { stageId: null, status: 'retired', cause: 'idle-all-ledgers-settled' } as const
const printed = (output: string, run: Partial<ActionRun> = {}) =>
  testRun({ action: 'iron-twins', status: 'succeeded', output, ...run })
const line = 'iron-twins: background handed off run=a stage=7 refill='

const journals: [what: string, runs: ActionRun[], pending: string | null][] = [
  ['a handoff of a run that ended uncertain', [handedOff('a', {}, { status: 'uncertain' })], 'a'],
  ['a line of an earlier release', [printed(`x\n${line}off\ny`)], 'a'],
  ['such a line of an uncertain run', [printed(line, { status: 'uncertain' })], null],
  ['a collected one', [handedOff('a'), resolved('a')], null],
  ['one whose account was not credited yet', [handedOff('a'), resolved('a', { accounting: 'pending' })], 'a'],
  ['one of another stage', [handedOff('a'), resolved('a', { stageId: 8 })], 'a'],
  ['one that only its own action may give up', [handedOff('a'), resolved('a', { action: 'doom-tower-silver' })], 'a'],
  ['the newer of two collected', [handedOff('a'), handedOff('b'), resolved('b')], 'a'],
  ['everything settled, then a new one', [handedOff('a'), resolved('*', allSettled), handedOff('b')], 'b'],
  ['everything settled', [handedOff('a'), resolved('*', allSettled)], null],
  ['the same from an uncertain run', [handedOff('a'), resolved('*', allSettled, { status: 'uncertain' })], 'a'],
  ['one of another account', [handedOff('a', {}, { accountId: 1 })], null],
]

for (const [what, runs, pending] of journals)
  test(`${what}: ${pending ?? 'nothing'} is still to be collected`, () =>
    assert.equal(pendingBackgroundHandoff(runs, ACCOUNT)?.runId ?? null, pending))

test('a refill is armed by the notice of the engine or by its line', () => {
  const isArmed = (run: ActionRun) => pendingIronTwinsRefill([run], ACCOUNT, null)
  assert.equal(isArmed(handedOff('a', { expected: { refillArmed: true } })), true)
  assert.equal(isArmed(handedOff('a', { expected: '{"refillArmed":true}' })), true)
  assert.equal(isArmed(handedOff('a', { expected: '{' })), false)
  assert.equal(isArmed(printed(`${line}armed`)), true)
  assert.equal(isArmed(printed(`${line}off`)), false)
})

const idle = { StateId: 0, RunId: null, Collectable: null }
const look = (output: string) => testRun({ action: 'multibattle-rewards', status: 'succeeded', output })
const nothing = look('multibattle-rewards: idle/no-op (nothing to do)')
const later = '2026-03-04T12:00:00Z'

const clients: [
  what: string,
  slot: Partial<DoomTowerBackground> | null,
  started: string,
  looks: ActionRun[],
  is: boolean,
][] = [
  ['a look that found nothing', idle, STARTED, [nothing], true],
  ['no look yet', idle, STARTED, [], false],
  ['a battle that was still going on', idle, STARTED, [nothing, look('multibattle-rewards: deferred')], false],
  ['a look that says neither', idle, STARTED, [nothing, look('')], true],
  ['a slot that can be collected', { ...idle, Collectable: true }, STARTED, [nothing], false],
  ['a game that was started anew', idle, later, [], true],
  ['a battle in a game that was started anew', { ...idle, StateId: 1 }, later, [nothing], false],
  ['a slot that was not read', null, later, [nothing], false],
]

for (const [what, slot, StartedUtc, looks, is] of clients)
  test(`${what} ${is ? 'ends' : 'leaves'} the handoff`, () => {
    const Account = { DoomTower: { Background: slot } }
    const state = { Status: 'candidate-state-validated', StartedUtc, Account }
    const snapshot = { captured_utc: later, state } as unknown as SnapshotEnvelope
    const runs = [nothing, handedOff('a'), ...looks]
    assert.equal(liveClientContradictsHandoff(pendingBackgroundHandoff(runs, ACCOUNT), snapshot, runs, ACCOUNT), is)
  })
