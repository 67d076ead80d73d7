import assert from 'node:assert/strict'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { after, mock, test } from 'node:test'
import { HOUR_MS } from '../../shared/time.ts'
import { startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

const core = await startTestActions()
const { game, manager, profile, run, request, observe, startAccount, stopAccount } = core
after(() => core.stop())

const ledger = (account: number) => join(profile, 'classic-arena', `${account}.refills.json`)
const statusOf = (account = 70_001) => JSON.parse(readFileSync(ledger(account), 'utf8'))[0].status
function leavePending(account = 70_001) {
  mkdirSync(dirname(ledger(account)), { recursive: true })
  writeFileSync(ledger(account), '[{"status":"pending"}]')
}

test('what the engine left open ends with the start of its account, and only then', async () => {
  leavePending()
  leavePending(700_010)
  startAccount()
  assert.deepEqual([statusOf(), statusOf(700_010)], ['retired', 'pending'])
  leavePending()
  await run('gem-mine')
  await observe()
  assert.equal(statusOf(), 'pending')
  stopAccount()
  await until(() => !manager.isBusy(7001, 70_001))
  startAccount()
  assert.equal(statusOf(), 'retired')
})

test('what must wait for the end of a battle also waits for the end of the host that knew of it', async () => {
  stopAccount()
  await until(() => !manager.isBusy(7001, 70_001))
  leavePending()
  game.change({ clients: { 7001: { screens: ['BattleHUDContext'] } } })
  await observe()
  startAccount()
  const report = game.spoil({ afterMs: HOUR_MS })
  const { id } = manager.start(request('gem-mine'))
  game.change({ clients: { 7001: { screens: null } } })
  await observe()
  assert.equal(statusOf(), 'pending')
  report()
  await until(() => manager.journal.runs.find(one => one.id === id)?.status === 'succeeded')
  const busy = { message: 'ACTION_ACCOUNT_BUSY: A command is already running for this account/client.' }
  assert.throws(() => manager.start(request('gem-mine')), busy)
  await until(() => !manager.isBusy(7001, 70_001))
  assert.equal(statusOf(), 'pending')
  await run('gem-mine')
  assert.equal(statusOf(), 'retired')
})
