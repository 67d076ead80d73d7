import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import { startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

const clockError = 0
const core = await startTestActions({}, { now: () => Date.now() + clockError })
const { game, manager, run, client, observe, startAccount, request } = core
after(() => core.stop())

const hostsStarted = () => game.log().filter(({ event, args }) => event === 'start' && args?.[0] === '--action-host')
const events = () => client().events.map(({ message }) => message)

test('one host serves run after run; after an uncertain one another takes its place when it is gone', async () => {
  startAccount()
  await run('gem-mine')
  await run('return-bastion')
  assert.equal(hostsStarted().length, 1)
  const [host] = hostsStarted()
  assert.deepEqual(host?.args, ['--action-host', '7001', '--observer-port', String(client().port)])
  assert.equal(host?.variables?.CORVA_BOT_ACTIVATED_UTC, manager.activationStart(70_001))
  assert.ok(events().includes('The action host for PID 7001 is warm and accepting actions.'))
  await observe()
  game.spoil({ exit: 1 })
  await run('gem-mine')
  assert.throws(() => manager.start(request('gem-mine')), { message: /^ACTION_ACCOUNT_BUSY: A command is already/ })
  await until(() => !manager.isBusy(7001, 70_001))
  await run('gem-mine')
  assert.equal(hostsStarted().length, 2)
})
