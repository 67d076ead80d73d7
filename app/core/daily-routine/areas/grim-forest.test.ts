import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../../shared/action-runs.ts'
import { resource } from '../../../shared/resources.ts'
import { grimForestDefaults } from '../../../shared/settings/grim-forest.ts'
import { stamp } from '../../../shared/time.ts'
import { view } from '../../observation/snapshot-rules/cases.ts'
import { testRun } from '../../runs/test-runs.ts'
import { factsOf, NOON } from '../test-facts.ts'
import { evaluateGrimForestTask } from './grim-forest.ts'

const BASTION = ['VillageContext', 'VillageHUDContext']
const MAP = 'FoggyForestMapContext'
const FINISH = 'BattleFinishFoggyForestDialogContext'
const REWARD = [...BASTION, 'CuriosCongratulationsOverlayContext']

/** A step that ended a moment after the sample was taken. */
const step = (output: string, parts: Partial<ActionRun> = {}): ActionRun => {
  const finishedAt = stamp(NOON + 1)
  return testRun({ action: 'grim-forest-daily', status: 'succeeded', exitCode: 0, finishedAt, output, ...parts })
}

const dismissed = step('grim-forest: status=complete action=finish-dismiss code=GRIM_FOREST_FINISH_DISMISSED')
const closed = step('grim-forest: status=complete action=chest-close code=GRIM_FOREST_CHEST_POPUP_DISMISSED')
const met = step('grim-forest: status=refused action=none code=GRIM_FOREST_BATTLE_ACTIVE', {
  status: 'not-executed',
  exitCode: 3,
})

const cases: [
  what: string,
  energy: number | null,
  screen: string[],
  run: ActionRun | null,
  state: string,
  says: RegExp,
][] = [
  ['energy', 12, BASTION, null, 'ready', /^12 Distorted Energy available/],
  ['no energy', 0, BASTION, null, 'complete', /^no Distorted Energy remains/],
  ['unread energy', null, BASTION, null, 'refused', /never an empty stock$/],
  ['no energy, on its map', 0, [MAP], null, 'ready', /^leave the Grim Forest for Bastion/],
  ['a battle result', 0, [FINISH], null, 'ready', /^0 Distorted Energy; the visible Grim Forest battle result/],
  [
    'a trait to choose',
    null,
    [MAP, 'FoggyForestLevelUpOverlayContext'],
    null,
    'ready',
    /^Unknown Distorted Energy; the visible Grim Forest level-up settles/,
  ],
  ['a result that was just closed', 12, [FINISH], dismissed, 'refused', /after the Grim Forest battle$/],
  ['a battle that was just met', 12, [MAP], met, 'refused', /after the Grim Forest battle$/],
  ['a reward that was just closed', 12, REWARD, closed, 'refused', /after the Grim Forest reward close$/],
  ['a reward that was closed elsewhere', 12, [MAP], closed, 'ready', /^12 Distorted Energy available/],
]

for (const [what, energy, screen, run, state, says] of cases)
  test(`the Grim Forest with ${what}: ${state}`, () => {
    const runs = run ? [run] : []
    const row = evaluateGrimForestTask(
      factsOf({
        sample: { Views: screen.map(name => view(name)) },
        balances: { [resource.distortedEnergy]: energy },
        policies: { grimForest: { ...grimForestDefaults, enabled: true } },
        runs: { all: runs, session: runs, client: runs },
      }),
    )
    assert.equal(row?.state, state)
    assert.match(row?.progress ?? row?.cause ?? '', says)
    assert.equal(row?.targetKey, state === 'ready' ? 'grim-forest-daily' : undefined)
    assert.equal(row?.waitingForActivity, run && state === 'refused' ? true : undefined)
  })
