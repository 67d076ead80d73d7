import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, mock, test } from 'node:test'
import type { ActionRun, BackgroundFrame } from '../../shared/action-runs.ts'
import { at, NOON } from '../reconciliation/test-operations.ts'
import type { RewardCheckRequest } from '../rewards/reward-checks.ts'
import { clientOf, endedRun } from '../rewards/test-clients.ts'
import { openSettingsStores } from '../settings/stores.ts'
import { openRewardSchedulers } from './reward-schedulers.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-rewards-'))
})
afterEach(() => rmSync(root, { recursive: true }))

/** Accounts 10, 20, … stand idle, each on its own client; what is started stays in `runs`. */
function openSchedulers({ accounts = 1, runs = [] as ActionRun[], refusal = '', demo = false }) {
  const settings = openSettingsStores(name => join(root, name))
  const clients = Array.from({ length: accounts }, (_, index) => clientOf({ pid: index + 1 }))
  const started: string[] = []
  const schedulers = openRewardSchedulers({
    demo,
    smoke: false,
    settings,
    now: () => Date.parse(NOON),
    actions: {
      automaticClients: () => clients,
      journal: { sessionRunsOf: id => runs.filter(run => run.accountId === id) },
      isBusy: pid => runs.some(run => run.pid === pid && run.status === 'running'),
      start({ pid, accountId, action }: RewardCheckRequest) {
        if (refusal) throw new Error(refusal)
        started.push(`${action} ${pid}`)
        runs.push(endedRun(action, NOON, { pid, accountId, status: 'running', finishedAt: null }))
      },
    },
  })
  return { ...schedulers, settings, started, runs }
}

test('a check starts one run of each kind, for as many accounts', () => {
  const { runRewardChecks, settings, started } = openSchedulers({ accounts: 5 })
  for (const store of [settings.gemMine, settings.classicArenaWeekly, settings.tagArenaWeekly])
    for (const accountId of [10, 20, 30, 40, 50]) store.save(accountId, { collectRewards: true })
  runRewardChecks()
  const kinds = ['loyalty-reward', 'playtime-rewards', 'gem-mine', 'classic-arena-weekly', 'tag-arena-weekly']
  const expected = kinds.map((action, index) => `${action} ${index + 1}`)
  assert.deepEqual(started, expected)
  runRewardChecks()
  assert.deepEqual(started, expected)
})

test('settings that cannot be read start nothing', () => {
  mkdirSync(join(root, 'playtime-rewards'))
  writeFileSync(join(root, 'playtime-rewards', 'settings.json'), '{')
  const { schedulePlaytimeRewardsCheck, settings, started } = openSchedulers({})
  schedulePlaytimeRewardsCheck()
  assert.deepEqual(started, [])
  settings.playtimeRewards.save({ collectRewards: true })
  schedulePlaytimeRewardsCheck()
  assert.deepEqual(started, ['playtime-rewards 1'])
})

test('nothing is collected in demo mode, nor while a refill waits for its battles', () => {
  const demo = openSchedulers({ demo: true })
  demo.runRewardChecks()
  const frame = { runId: 'r', stageId: 15, processStartedUtc: at('06:00'), botSession: 's', periodId: 'p' }
  const background: BackgroundFrame = { action: 'iron-twins', ...frame, expected: { refillArmed: true } }
  const refill = openSchedulers({ runs: [endedRun('iron-twins', at('11:00'), { background })] })
  refill.runRewardChecks()
  assert.deepEqual([demo.started, refill.started], [[], []])
  // They were collected by hand, and nobody can collect them again.
  refill.runs.push(endedRun('multibattle-rewards', NOON, { output: 'multibattle-rewards: idle/no-op' }))
  refill.runRewardChecks()
  assert.equal(refill.started.length, 1)
})

test('only a refusal that is out of the ordinary is told', () => {
  const log = mock.method(console, 'error', () => {})
  openSchedulers({ refusal: 'ACTION_ACCOUNT_BUSY: Wait.' }).runRewardChecks()
  assert.equal(log.mock.callCount(), 0)
  openSchedulers({ refusal: 'ACTION_X: Strange.' }).runRewardChecks()
  log.mock.restore()
  assert.deepEqual(log.mock.calls[0]?.arguments, ['Automatic loyalty check was not started:', 'ACTION_X: Strange.'])
})
