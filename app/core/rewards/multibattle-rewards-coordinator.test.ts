import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun, BackgroundFrame } from '../../shared/action-runs.ts'
import type { DoomTowerBackground } from '../../shared/snapshot/snapshot.ts'
import { at, NOON, sampleOf } from '../reconciliation/test-operations.ts'
import { MultibattleRewardsCoordinator } from './multibattle-rewards-coordinator.ts'
import { type ClientParts, clientOf, endedRun, view } from './test-clients.ts'

const noon = Date.parse(NOON)
const tower = sampleOf().state.Account.DoomTower
const slotOf = (parts: Partial<DoomTowerBackground>): ClientParts => {
  const Background = { ...tower.Background, RunId: 'r', ...parts } as DoomTowerBackground
  return { account: { DoomTower: { ...tower, Background } } }
}

const frame = { runId: 'r', stageId: 15, processStartedUtc: at('06:00'), botSession: 's', periodId: 'p', expected: {} }
const background: BackgroundFrame = { action: 'iron-twins', ...frame }
const handoff = endedRun('iron-twins', at('11:00'), { background })
const look = (finishedAt: string, output = 'multibattle-rewards: idle/no-op', parts: Partial<ActionRun> = {}) =>
  endedRun('multibattle-rewards', finishedAt, { output, ...parts })
const refused = endedRun('campaign-daily', at('11:59:30'), {
  status: 'not-executed',
  exitCode: 3,
  output: 'x\nCAMPAIGN_BACKGROUND_PENDING: a background result still needs pickup. Later.',
})
const unowned = endedRun('doom-tower-silver', at('11:59:30'), {
  status: 'uncertain',
  output:
    'NAV_PRECONDITION_UNMET: DOOM_TOWER_X: An uncollected background report exists; reconcile it before starting a block\r\n',
})

const looks: [what: string, shown: ClientParts, runs: ActionRun[], isWorthIt: boolean][] = [
  ['nothing', {}, [], false],
  ['a handoff', {}, [handoff], true],
  ['a handoff that still fights', slotOf({ StateId: 1 }), [handoff], false],
  ['something to collect', slotOf({ Collectable: true }), [], true],
  ['old statistics', slotOf({ Collectable: false, StateId: 2 }), [], false],
  ['a run that ended before a restart', slotOf({ StateId: 0, CompletedBattles: 3 }), [], true],
  ['a run without battles', slotOf({ StateId: 0, CompletedBattles: 0 }), [], false],
  ['a notice of a finished battle', { screens: ['BackgroundBattleFinishedNotificationsContext'] }, [], true],
  ['a refused campaign', {}, [refused], true],
  ['a refused campaign after a look just now', {}, [look(at('11:59:20')), refused], true],
  ['a refused tower', {}, [unowned], true],
  ['a refusal that was settled since', {}, [refused, look(at('11:59:40'))], false],
  ['a battle that went on at the last look', {}, [look(at('11:59'), 'multibattle-rewards: deferred')], true],
  ['the same just now', {}, [look(at('11:59:01'), 'multibattle-rewards: deferred')], false],
  ['an uncertain look', {}, [handoff, look(at('11:55'), '', { status: 'uncertain' })], true],
  ['an uncertain look just now', {}, [handoff, look(at('11:55:01'), '', { status: 'uncertain' })], false],
  ['a battle in front', { screens: ['BattleViewContext'] }, [handoff], false],
  ['a result in front', { screens: ['BattleFinishArenaDialogContext'] }, [handoff], false],
  ['an offer that no list names', { screens: ['NewOfferOverlayContext'] }, [handoff], false],
  ['settings over all', { Views: [view('AutoBattleSettingsOverlayContext', { State: 2 })] }, [handoff], false],
  ['a running command', {}, [handoff, endedRun('gem-mine', NOON, { status: 'running' })], false],
]

for (const [what, shown, runs, isWorthIt] of looks)
  test(`${what} ${isWorthIt ? 'is' : 'is not'} worth a look for rewards`, () => {
    const request = new MultibattleRewardsCoordinator().rewardsRequest(clientOf(shown), runs, noon)
    assert.equal(request !== null, isWorthIt)
  })

test('a handoff of which nothing is found is looked for once, until the game shows something else', () => {
  const coordinator = new MultibattleRewardsCoordinator()
  const idle = slotOf({ StateId: 0, RunId: null })
  const client = clientOf(idle)
  const runs = [handoff, look(at('11:30'))]
  const isLookedFor = () => coordinator.rewardsRequest(client, runs, noon) !== null
  assert.deepEqual([isLookedFor(), isLookedFor()], [true, false])
  client.result = clientOf({ ...idle, balances: { 1101: 3 } }).result
  assert.deepEqual([isLookedFor(), isLookedFor()], [true, false])
  coordinator.clearNoOpProbes()
  assert.equal(isLookedFor(), true)
})
