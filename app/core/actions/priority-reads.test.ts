import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import type { LiveArenaStep, LiveArenaStepName } from '../../shared/live-arena-step.ts'
import { resource } from '../../shared/resources.ts'
import { HOUR_MS } from '../../shared/time.ts'
import { startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

const asked: number[] = []
const accounts = { 70001: { stock: { [resource.liveToken]: 5 } } }
const core = await startTestActions({ scenario: { accounts } }, { requestHoldRead: pid => asked.push(pid) })
const { clock, game, manager, run, client, observe, startAccount, request } = core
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
  clock.error = 20_000
  core.stopAccount()
  await until(() => !manager.isBusy(7001, 70_001))
  startAccount()
  await observe()
  assert.throws(() => manager.start(request('gem-mine')), { message: /^ACTION_RESTART_READ_PENDING: / })
  clock.error = 0
  await observe()
  await observe(6000)
  assert.equal((await run('gem-mine')).status, 'succeeded')
})

test('a search for an opponent is waited for, although the lobby is still there', async () => {
  const take = async (step: LiveArenaStepName) => {
    const liveArenaAction: LiveArenaStep = { step, matchId: '', revision: -1, tokens: 5, championIds: [] }
    await run('live-arena-match', { liveArenaAction })
    await observe()
  }
  await observe()
  // The first search of all only brings an invitation.
  for (const step of ['open', 'find-opponent'] as const) await take(step)
  await observe(5000)
  for (const step of ['win-streak-check', 'win-streak-cancel'] as const) await take(step)

  const show = game.spoil({ step: 'find-opponent', effect: 'late', effectAfterMs: HOUR_MS })
  await take('find-opponent')
  const wayOut = () => manager.start(request('return-bastion'))
  assert.throws(wayOut, { message: /^ACTION_ACCOUNT_BUSY: Waiting for a fresh game read/ })
  show()
  while (manager.reads.pending(client())) await observe()
  assert.throws(wayOut, { message: /^ACTION_LIVE_ARENA_ACTIVE: / })
})
