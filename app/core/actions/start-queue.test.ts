import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import type { AccountIdentity } from '../../shared/observation.ts'
import { HOUR_MS } from '../../shared/time.ts'
import { quietRoutine, startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

const core = await startTestActions({ clients: 2 })
const { game, manager, client, identity, observe, startAccount, stopAccount, request } = core
after(() => core.stop())

const events = () => client().events.map(({ message }) => message)
const actions = () => game.requests(7001).map(({ message }) => message.action)
const idle = () => until(() => !manager.isBusy(7001, 70_001) && manager.queue.count(70_001) === 0)

test('starts of a busy account wait in line, and each follows the end of the one before', async () => {
  startAccount()
  startAccount(7002)
  const report = game.spoil({ afterMs: HOUR_MS })
  manager.queueStart(request('gem-mine'))
  const who = { accountId: 70_001, queued: true }
  assert.deepEqual(manager.queueStart(request('shop-rewards')), { ...who, action: 'shop-rewards', position: 1 })
  assert.deepEqual(manager.queueStart(request('loyalty-reward')), { ...who, action: 'loyalty-reward', position: 2 })
  assert.ok('id' in manager.queueStart(request('gem-mine', {}, 7002)))
  assert.equal(events()[0], 'Queued loyalty-reward behind the running command for account 70001.')
  assert.throws(() => manager.queueStart(request('return-bastion')), { message: /^ACTION_ACCOUNT_BUSY: / })
  report()
  await idle()
  assert.deepEqual(actions(), ['gem-mine', 'shop-rewards', 'loyalty-reward'])
  const [first, second, third] = manager.journal.runs.filter(({ pid }) => pid === 7001)
  assert.ok(
    (first?.finishedAt ?? '') <= (second?.startedAt ?? '') && (second?.finishedAt ?? '') <= (third?.startedAt ?? ''),
  )
})

test('what cannot be started is dropped with its reason; what must only wait keeps its place', async () => {
  const asked: AccountIdentity[] = []
  let refusal = 'ACTION_IDENTITY_UNAVAILABLE: Wait for a fresh account/session read.'
  const start = (who: AccountIdentity) => {
    asked.push(who)
    throw new Error(refusal)
  }
  manager.routine = { ...quietRoutine, start }
  const entry = { ...identity(), label: 'Run configured task' }
  manager.queue.enqueue({ ...entry, kind: 'routine' })
  manager.queue.enqueue({ ...entry, kind: 'explicit', request: request('gem-mine'), label: 'gem-mine' })
  manager.queue.drain(70_001)
  assert.deepEqual([asked, manager.queue.count(70_001)], [[identity()], 2])
  refusal = 'DAILY_ROUTINE_RESUME_REQUIRED: Resume first.'
  await observe()
  assert.ok(
    events().includes('Queued Run configured task was not started: DAILY_ROUTINE_RESUME_REQUIRED: Resume first.'),
  )
  assert.equal(manager.journal.runs.at(-1)?.action, 'gem-mine')
  await idle()
})

test('a stop empties the line, and so does an open end for the same work', async () => {
  const sent = actions().length
  const report = game.spoil({ exit: 1, afterMs: HOUR_MS })
  manager.queueStart(request('gem-mine'))
  manager.queueStart(request('gem-mine'))
  manager.queueStart(request('shop-rewards'))
  await until(() => actions().length > sent)
  report()
  await until(() => manager.journal.runs.at(-1)?.action === 'shop-rewards')
  const held = 'gem-mine ended uncertain and is held until a fresh read reconciles it'
  assert.ok(events().includes(`Queued gem-mine was dropped: ${held}.`))
  await idle()
  game.spoil({ report: 'never' })
  manager.queueStart(request('gem-mine'))
  manager.queueStart(request('gem-mine'))
  stopAccount()
  assert.equal(events().includes('Queued gem-mine was dropped: the account was stopped.'), true)
  assert.equal(manager.queue.count(70_001), 0)
})
