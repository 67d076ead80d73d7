import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import { after as realAfter } from '../engine/after.ts'
import { quietRoutine, startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

let endChannelBlock = () => {}
const core = await startTestActions(
  {},
  {
    after(delay, task) {
      if (delay !== 15_000) return realAfter(delay, task)
      endChannelBlock = task
      return () => {}
    },
  },
)
const { clock, game, manager, run, client, observe, startAccount, request } = core
after(() => core.stop())

const hostsStarted = () => game.log().filter(({ event, name }) => event === 'start' && name === 'action-host')
const events = (text: string) => client().events.filter(({ message }) => message.includes(text))

test('one host serves run after run; after an uncertain one another takes its place when it is gone', async () => {
  startAccount()
  await run('gem-mine')
  await run('shop-rewards')
  const [host, ...others] = hostsStarted()
  assert.equal(others.length, 0)
  assert.deepEqual(host?.args, ['--action-host', '7001', '--observer-port', String(client().port)])
  assert.equal(host?.variables?.CORVA_BOT_ACTIVATED_UTC, manager.accounts.of(70_001).activatedAt)
  assert.equal(events('The action host for PID 7001 is warm and accepting actions.').length, 1)
  game.spoil({ exit: 1 })
  await run('gem-mine')
  await until(() => !manager.isBusy(7001, 70_001))
  await run('gem-mine')
  assert.equal(hostsStarted().length, 2)
})

test('a client that the engine cannot take hold of is left alone for a while', async () => {
  const woken: number[][] = []
  manager.routine = { ...quietRoutine, chain: (...who) => woken.push(who) }
  for (const code of ['CHANNEL_BUSY', 'CHANNEL_OWNER_SELF']) {
    game.spoil({ channel: { code, message: 'Not now.' } })
    const row = await run('gem-mine')
    assert.deepEqual(
      [row.status, row.outcome],
      ['not-executed', { action: 'gem-mine', error: { code, message: 'Not now.' } }],
    )
    assert.equal(
      client().events[0]?.message,
      'gem-mine could not start. Not now. Corva will check again when work is eligible.',
    )
    // A host that is in its own way is of no use.
    assert.equal(manager.hosts.has(7001), code === 'CHANNEL_BUSY')
    assert.throws(() => manager.start(request('gem-mine')), { message: `${code}: Not now.` })
    await until(() => !manager.isBusy(7001, 70_001) && woken.length > 0)
    woken.length = 0
    endChannelBlock()
    await until(() => woken.length > 0)
    assert.deepEqual(woken.splice(0), [[70_001, 7001]])
  }
  manager.routine = null
  await run('gem-mine')
})

test('a host that is lost while idle is replaced after a while, when the game is seen to go on', async () => {
  const waiting = /^ACTION_ACCOUNT_BUSY: Waiting for the replacement action host\.$/
  const started = hostsStarted().length
  game.change({ clients: { 7001: { answers: { 'action-host': { exit: 1 } } } } })
  await until(() => manager.hosts.awaitsReplacement(client()))
  game.change({ clients: { 7001: { answers: null } } })
  assert.throws(() => manager.start(request('gem-mine')), { message: waiting })
  const { queued, position } = manager.queueStart(request('gem-mine')) as { queued: true; position: number }
  assert.deepEqual([queued, position], [true, 1])
  clock.error = 2100
  manager.hosts.recover(client())
  clock.error = 0
  await observe()
  manager.hosts.recover(client())
  assert.equal(hostsStarted().length, started)
  clock.error = 2100
  manager.hosts.recover(client())
  await until(() => manager.queue.count(70_001) === 0)
  await until(() => manager.journal.runs.at(-1)?.status === 'succeeded')
  assert.equal(hostsStarted().length, started + 1)
})

test('a clock that was set back since a host was lost does not hold the account for that long', async () => {
  clock.error = 3_600_000
  game.change({ clients: { 7001: { answers: { 'action-host': { exit: 1 } } } } })
  await until(() => manager.hosts.awaitsReplacement(client()))
  game.change({ clients: { 7001: { answers: null } } })
  clock.error = 0
  await observe()
  manager.hosts.recover(client())
  assert.ok(manager.hosts.has(7001))
})
