import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import { startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

const asked: number[] = []
let clockError = 0
const core = await startTestActions({}, { now: () => Date.now() + clockError, requestHoldRead: pid => asked.push(pid) })
const { game, manager, run, client, observe, startAccount, request } = core
after(() => core.stop())

test('after a step to another screen the account waits for a read that shows where it is', async () => {
  startAccount()
  await run('return-bastion')
  assert.deepEqual(asked, [7001])
  assert.throws(() => manager.start(request('gem-mine')), { message: /^ACTION_ACCOUNT_BUSY: Waiting for a fresh game/ })
  assert.deepEqual(manager.automaticClients(), [])
  manager.observeClient(client())
  assert.ok(manager.reads.pending(client()))
  await observe()
  assert.equal(manager.reads.pending(client()), null)
  await run('gem-mine')
})

test('a read that shows no screens is told, and holds nobody up', async () => {
  await run('return-bastion')
  game.change({ clients: { 7001: { screens: [] } } })
  await observe()
  assert.equal(
    client().events[0]?.message,
    'ACTION_FOREGROUND_READ_FAILED: No readable foreground capture arrived after navigation for account 70001.',
  )
  assert.equal(manager.reads.pending(client()), null)
})

test('a clock that was set back since a stop does not hold the account for that long', async () => {
  game.change({ clients: { 7001: { screens: null } } })
  await observe()
  game.spoil({ report: 'never' })
  await core.begin('gem-mine')
  clockError = 20_000
  core.stopAccount()
  await until(() => !manager.isBusy(7001, 70_001))
  startAccount()
  await observe()
  assert.throws(() => manager.start(request('gem-mine')), { message: /^ACTION_RESTART_READ_PENDING: / })
  clockError = 0
  assert.equal((await run('gem-mine')).status, 'succeeded')
})
