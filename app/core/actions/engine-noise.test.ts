import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import type { ActionName } from '../../shared/actions.ts'
import { watchEventLoop } from '../engine/test-event-loop.ts'
import { startTestActions } from './test-actions.ts'

mock.method(console, 'log', () => {})

const gearReport = (item: unknown) =>
  `summary|${JSON.stringify({ kind: 'post-fight-gear', state: 'sold', examined: 1, sold: 1, kept: 0, items: [item] })}`
const noises: [what: string, action: ActionName, prints: string][] = [
  ['a sale without its items', 'post-fight-gear-sell', gearReport(null)],
  ['a sale that has no words', 'post-fight-gear-sell', gearReport({ sold: true, rarity: { toString: 1 } })],
  ['a summary nested without end', 'gem-mine', `summary|{"kind":"deep","in":${'['.repeat(8000)}${']'.repeat(8000)}}`],
  ['a flood of summaries', 'gem-mine', 'summary|{"kind":"arena-fight"}\n'.repeat(50_000)],
]

test('whatever the engine prints ends neither the core nor the account, and holds up nobody', async t => {
  const core = await startTestActions()
  t.after(() => core.stop())
  core.startAccount()
  const complain = t.mock.method(console, 'error', () => {})
  const longestBlock = watchEventLoop()
  for (const [what, action, prints] of noises) {
    core.game.spoil({ action, prints })
    longestBlock()
    assert.equal((await core.run(action)).status, 'succeeded', what)
    assert.ok(longestBlock() < 1000, what)
    assert.equal((await core.run('gem-mine')).status, 'succeeded', `after ${what}`)
  }
  assert.deepEqual(
    complain.mock.calls.map(call => call.arguments),
    [],
  )
  assert.equal(core.open().journal.runs.length, core.manager.journal.runs.length)
})
