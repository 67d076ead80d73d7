import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionOutcome, ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { ACCOUNT_STOP_OUTPUT_SUFFIX } from '../../shared/operator-stops.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { testRun } from '../runs/test-runs.ts'
import { grimForestTargetFromOutput, grimForestTargetKey } from './grim-forest-target.ts'
import { operationDispatchOutcome, runStoppedByOperator } from './run-evidence.ts'
import { ACCOUNT, operationOf } from './test-operations.ts'

const summary = (kind: string, facts: object = {}) => ({ at: '2026-03-04T12:00:00.000Z', kind, ...facts })
const fight = (opponentId: number, result = 'win') => summary('arena-fight', { battle: { opponentId, result } })
const counts = { countCollected: 1, countRequired: 3 }

const attempt = {
  ...{ questId: 5, questPrototypeId: 110_203, artifactId: 812, rankId: 5, isAccessory: false, levelBefore: 0 },
  ...{ levelAfter: 0, succeeded: false, silverCost: 9, silverBalance: 1, ...counts },
}
const accessory = { ...attempt, questPrototypeId: 5_366_002, isAccessory: true, levelAfter: 4, succeeded: true }
const noSilver = { state: 'no-silver', questPrototypeId: 110_203, silverBalance: 1, silverCost: 9, ...counts }
const upgraded = (state: string, artifactId = 0): ActionOutcome => {
  const spent = { silverCost: 0, silverBalance: 1, failedUpgrades: 0, artifactRevision: 1, level: 0, rankId: 0 }
  return {
    action: 'artifact-upgrade',
    result: { state, questId: 5, artifactId, isAccessory: false, ...spent, ...counts },
  }
}
const fed = { heroId: 0, heroTypeId: 0, level: 0, affinity: 0, brewCount: 0 }
const tavern: ActionOutcome = { action: 'tavern-upgrade', result: { state: 'no-brew', questId: 5, ...fed, ...counts } }
const attacked = (cumulativeDamage?: number): ActionOutcome => {
  const result = { difficulty: 5, keysSpent: 1, damage: 30, target: 90, targetMet: false, cumulativeDamage }
  return { action: 'demon-lord-daily', result }
}
const noKey = 'Demon Lord has no eligible key (no-keys).'
const footer = "\r\ndesktop-action: 'demon-lord-daily' finished with exit code 0.\n\n"
const room = { account: ACCOUNT, stageId: 7, difficulty: 2, result: 'lost', expectedKeys: 1, observedSpend: 0 }

const targets: Partial<Record<ActionName, Partial<OperationRecord>>> = {
  'classic-arena-farm': { target: { key: 'x', opponentId: 42 } },
  'artifact-upgrade': { target: { key: 'x', questId: 5 }, expected: { prototypeId: 110_203 } },
  'tavern-upgrade': { target: { key: 'x', questId: 5 }, expected: { prototypeId: 110_003 } },
  'doom-tower-secret-room': { target: { key: 'x', stageId: 7, difficultyId: 2 } },
  'demon-lord-daily': {
    target: { key: 'x', difficultyId: 5 },
    expected: { ownAttack: { spentBefore: 1, spentAfter: 2, damageBefore: 10, damageAfter: 10 } },
  },
}

const runs: [what: string, action: ActionName, run: Partial<ActionRun>, outcome: string | null][] = [
  ['exit code 3', 'iron-twins', { status: 'not-executed', exitCode: 3 }, 'not-executed'],
  ['a fight with the target', 'classic-arena-farm', { summaries: [fight(42)] }, 'verified'],
  ['a fight with another', 'classic-arena-farm', { summaries: [fight(43)] }, null],
  [
    'an unsettled fight and a stop',
    'classic-arena-farm',
    { summaries: [fight(42, 'not-executed')], output: 'Classic Arena: no tokens or eligible inbox refills.' },
    null,
  ],
  [
    'a stop without a fight',
    'classic-arena-farm',
    { output: 'x\n  Classic Arena: no eligible opponents; all are held' },
    'not-executed',
  ],
  ['the same of an uncertain run', 'classic-arena-farm', { status: 'uncertain', summaries: [fight(42)] }, null],
  [
    'a series',
    'tag-arena-farm',
    { summaries: [summary('tag-arena-series', { series: { result: 'loss' } })] },
    'verified',
  ],
  [
    'a reserve of tokens',
    'tag-arena-farm',
    {
      output:
        'Tag Arena: 2 observed tokens cannot fund one series while keeping the reserve of 3; nothing is dispatched.\r\n',
    },
    'not-executed',
  ],
  [
    'more after that sentence',
    'tag-arena-farm',
    { output: 'Tag Arena: no eligible opponent remains on this board; nothing is dispatched. Or is it?' },
    null,
  ],
  ['a failed upgrade', 'artifact-upgrade', { summaries: [summary('artifact-attempt', attempt)] }, 'verified'],
  [
    'an upgrade before the silver ran out',
    'artifact-upgrade',
    { summaries: [summary('artifact-attempt', attempt), summary('artifact-upgrade', noSilver)] },
    'verified',
  ],
  ['no silver', 'artifact-upgrade', { summaries: [summary('artifact-upgrade', noSilver)] }, 'not-executed'],
  [
    'an upgrade with a member too many',
    'artifact-upgrade',
    { summaries: [summary('artifact-attempt', { ...attempt, more: 1 })] },
    null,
  ],
  [
    'an upgrade for another quest',
    'artifact-upgrade',
    { summaries: [summary('artifact-attempt', { ...attempt, questId: 6 })] },
    null,
  ],
  ['a complete quest', 'artifact-upgrade', { outcome: upgraded('complete') }, 'not-executed'],
  [
    'no brew',
    'tavern-upgrade',
    {
      outcome: tavern,
      summaries: [summary('tavern-upgrade', { state: 'no-brew', questPrototypeId: 110_003, ...counts })],
    },
    'not-executed',
  ],
  ['no brew after a feed', 'tavern-upgrade', { outcome: tavern, summaries: [summary('tavern-feed')] }, null],
  ['a lost room', 'doom-tower-secret-room', { summaries: [summary('doom-tower-room', room)] }, 'verified'],
  ['no silver keys', 'doom-tower-silver', { output: 'doom-tower-block: status=silver-no-keys' }, 'not-executed'],
  ['a step of the forest', 'grim-forest-daily', { output: 'x\ngrim-forest: status=complete action=team' }, 'verified'],
  ['an idle forest', 'grim-forest-daily', { output: 'grim-forest: status=noop' }, 'not-executed'],
  ['a waiting forest', 'grim-forest-daily', { output: 'grim-forest: status=noop2' }, null],
  ['damage on top of the reserved', 'demon-lord-daily', { outcome: attacked(40) }, 'verified'],
  ['damage on top of more', 'demon-lord-daily', { outcome: attacked(41) }, null],
  ['damage without its sum', 'demon-lord-daily', { outcome: attacked() }, null],
  ['no key', 'demon-lord-daily', { output: `x\n${noKey}${footer}` }, 'not-executed'],
  ['no key after a chest', 'demon-lord-daily', { output: `${noKey}\ndemon-lord-chests: claimed` }, null],
]

for (const [what, action, parts, outcome] of runs)
  test(`${what} proves ${outcome ?? 'nothing'} for ${action}`, () => {
    const run = testRun({ action, accountId: ACCOUNT, status: 'succeeded', exitCode: 0, ...parts })
    assert.equal(operationDispatchOutcome(operationOf(action, targets[action]), run), outcome)
  })

test('an accessory counts only with its one upgrade from 0 to 4', () => {
  const quest = { target: { key: 'x', questId: 5 }, expected: { prototypeId: 5_366_002 } }
  const outcomeOf = (parts: object) => {
    const summaries = [summary('artifact-attempt', { ...accessory, countCollected: 4, countRequired: 4, ...parts })]
    return operationDispatchOutcome(operationOf('artifact-upgrade', quest), testRun({ summaries }))
  }
  assert.equal(outcomeOf({}), 'verified')
  for (const parts of [{ levelBefore: 1 }, { succeeded: false }, { silverCost: 0 }])
    assert.equal(outcomeOf(parts), null)
  const named = testRun({ outcome: upgraded('complete', 812) })
  assert.equal(operationDispatchOutcome(operationOf('artifact-upgrade', quest), named), null)
})

const step = (parts = '') => `grim-forest: status=uncertain action=team code=X account=007 ${parts}rotation=3`
const readback = 'grim-forest: status=uncertain action=quest-reward code=GRIM_FOREST_QUEST_READBACK_PENDING account=7'
const pending = 'grim-forest-quest-pending: account=7 rotation=3 questId=5 prototypeId=6'

const forestLines: [output: string, key: string | null][] = [
  [`x\n${step('difficulty=1 slot=2 ')} energy=5\n${step('difficulty=2 slot=2 ')}`, 'grim-forest:3:1:2:team'],
  [step('difficulty=3 slot=2 '), null],
  [step('difficulty=1 slot=0 '), null],
  [step('slot=2 difficulty=1 '), null],
  [step('difficulty=1 slot=2 ').replace('007', '0'), null],
  [step('difficulty=1 slot=2 ').replace('team', 'none'), null],
  [`${pending}\r\n${readback}`, 'grim-forest:3:quest:5'],
  [`${pending}\n${step('difficulty=1 slot=2 ')}`, 'grim-forest:3:1:2:team'],
]

for (const [output, key] of forestLines)
  test(`${JSON.stringify(output)} names ${key}`, () => {
    const target = grimForestTargetFromOutput({ output })
    assert.equal(target && grimForestTargetKey(target), key)
  })

test('a stop is known by its mark or by its closing sentence', () => {
  const isStopped = (parts: Partial<ActionRun>) => runStoppedByOperator(testRun({ status: 'uncertain', ...parts }))
  assert.equal(isStopped({ stoppedByOperator: true }), true)
  assert.equal(isStopped({ output: `x${ACCOUNT_STOP_OUTPUT_SUFFIX}` }), true)
  assert.equal(isStopped({ output: `x${ACCOUNT_STOP_OUTPUT_SUFFIX}\n` }), false)
  assert.equal(isStopped({ stoppedByOperator: true, exitCode: 1 }), false)
})
