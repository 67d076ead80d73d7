import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import { type ChronicleFilter, chronicleEntries, describeEntry, filterEntries } from './chronicle-entries.ts'

const at = (minute: number) => new Date(Date.UTC(2026, 2, 4, 12, minute)).toISOString()
const summary = (minute: number, parts: object) => ({ at: at(minute), ...parts }) as SummaryEvent
const run = (id: string, minute: number, parts: object) =>
  ({ id, status: 'succeeded', output: '', startedAt: at(0), finishedAt: at(minute), ...parts }) as ActionRun

const won = { kind: 'arena-fight', battle: { result: 'win' } }
const missed = { damage: 1, target: 2, targetMet: false }
const entries = chronicleEntries(
  [
    run('doubted', 9, { status: 'uncertain', action: 'classic-arena-farm', summaries: [summary(8, won)] }),
    run('tower', 7, {
      action: 'doom-tower-silver',
      summaries: [summary(7, { kind: 'doom-tower-boss', result: 'lost' })],
    }),
    run('upgrades', 6, {
      status: 'running',
      action: 'tavern-upgrade',
      summaries: [summary(6, { kind: 'tavern-upgrade' })],
    }),
    run('low', 5, { action: 'demon-lord-daily', outcome: { action: 'demon-lord-daily', result: missed } }),
    run('more to come', 4, {
      action: 'demon-lord-daily',
      outcome: { action: 'demon-lord-daily', result: { ...missed, cumulativeDamage: 1 } },
    }),
    run('broken', 4, { status: 'failed', action: 'gem-mine' }),
    run('kept', 3, { action: 'post-fight-gear-sell', output: 'post-fight-gear: state=kept-all' }),
    run('looked', 2, {
      action: 'classic-arena-farm',
      summaries: [summary(2, { kind: 'post-fight-gear', state: 'paused' })],
    }),
  ],
  { at: at(1), kind: 'gear-sync', message: 'Synced.', accountId: 7 },
)

const shown: Record<ChronicleFilter, string[]> = {
  All: ['doubted', 'doubted:0', 'tower:0', 'upgrades:0', 'low', 'more to come', 'broken', 'gear-sync:7'],
  Wins: ['doubted:0'],
  Holds: ['doubted', 'low'],
  Errors: ['broken'],
}

for (const [filter, ids] of Object.entries(shown))
  test(`${filter} shows ${ids.join(', ')}`, () =>
    assert.deepEqual(
      filterEntries(entries, filter as ChronicleFilter).map(({ id }) => id),
      ids,
    ))

test('Each entry says in a word and a sign how it stands', () => {
  assert.deepEqual(
    entries.map(entry => describeEntry(entry, null)).map(({ status, state }) => `${status} ${state}`),
    [
      'uncertain uncertain',
      'win done',
      'lost missed',
      'busy running',
      'succeeded held',
      'succeeded done',
      'failed failed',
      'notice notice',
    ],
  )
})
