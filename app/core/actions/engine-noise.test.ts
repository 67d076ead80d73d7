import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import type { ActionName } from '../../shared/actions.ts'
import { watchEventLoop } from '../engine/test-event-loop.ts'
import { startTestActions } from './test-actions.ts'

mock.method(console, 'log', () => {})

const gearReport = { kind: 'post-fight-gear', state: 'sold', examined: 1, sold: 1, kept: 0, items: [null] }
const noises: [what: string, action: ActionName, prints: string][] = [
  ['a sale without its items', 'post-fight-gear-sell', `summary|${JSON.stringify(gearReport)}`],
  ['a summary nested without end', 'gem-mine', `summary|{"kind":"deep","in":${'['.repeat(8000)}${']'.repeat(8000)}}`],
  ['a flood of summaries', 'gem-mine', 'summary|{"kind":"arena-fight"}\n'.repeat(50_000)],
]

test('whatever the engine prints ends neither the core nor the account, and holds up nobody', async t => {
  const core = await startTestActions()
  t.after(() => core.stop())
  core.startAccount()
  const longestBlock = watchEventLoop()
  for (const [what, action, prints] of noises) {
    core.game.spoil({ action, prints })
    longestBlock()
    assert.equal((await core.run(action)).status, 'succeeded', what)
    assert.ok(longestBlock() < 300, what)
    assert.equal((await core.run('gem-mine')).status, 'succeeded', `after ${what}`)
  }
  assert.equal(core.open().journal.runs.length, core.manager.journal.runs.length)
})
