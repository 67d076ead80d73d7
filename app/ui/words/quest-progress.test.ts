import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ObservedClientView } from '../../shared/observation.ts'
import { dailyQuest, NOON, quest, TONIGHT } from '../../shared/quests/test-quests.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import { type QuestProgress, questCauseText, questProgress } from './quest-progress.ts'

function progress(label: QuestProgress['label'], rows: QuestRow[], { at = NOON, total = rows.length } = {}) {
  const state = { QuestsError: null, Quests: { TotalCount: total, Quests: rows } }
  const client = { error: null, result: { ok: true, snapshot: { captured_utc: NOON, state } } }
  return questProgress(label, client as unknown as ObservedClientView, Date.parse(at))
}

const done = { StateId: 30 }
const today = { TimeDeadlineUtc: TONIGHT }

const cases: [what: string, progress: QuestProgress, expected: string | number[]][] = [
  [
    'daily quests',
    progress('Daily', [dailyQuest(1, 3, done), dailyQuest(2, 3, { PrizeGiven: true }), dailyQuest(3, 3)]),
    [2, 3, 1],
  ],
  [
    'advanced quests',
    progress('Advanced', [quest(5365000, [], { ...today, ...done }), quest(5365001, [], today)]),
    [1, 2, 0],
  ],
  [
    'a read of yesterday',
    progress('Daily', [dailyQuest(1, 3)], { at: TONIGHT }),
    'Waiting for a quest sample after the daily reset.',
  ],
  [
    'a list that was cut',
    progress('Daily', [dailyQuest(1, 3)], { total: 2 }),
    'Quest list or classification incomplete.',
  ],
  [
    'a quest without its group',
    progress('Daily', [dailyQuest(1, 3, { PeriodicQuestGroupId: null })]),
    'Quest list or classification incomplete.',
  ],
  [
    'the same among advanced quests',
    progress('Advanced', [dailyQuest(1, 3, { PeriodicQuestGroupId: null }), quest(5365001, [], today)]),
    [0, 1, 0],
  ],
  ['an unknown deadline', progress('Advanced', [quest(5365001, [])]), 'An Advanced quest deadline was not read.'],
  ['no quests', progress('Daily', []), 'No observed Daily objectives; total unavailable.'],
]

for (const [what, { completed, total, claimed, cause }, expected] of cases)
  test(`Of ${what} a card says ${expected}`, () => assert.deepEqual(cause ?? [completed, total, claimed], expected))

test('A cause that both have is told once', () => {
  const unread = (label: QuestProgress['label'], cause: string): QuestProgress => ({
    label,
    completed: null,
    total: null,
    claimed: 0,
    cause,
  })
  const read = progress('Daily', [dailyQuest(1, 3)])
  assert.equal(questCauseText(unread('Daily', 'Old.'), unread('Advanced', 'Old.')), 'Old.')
  assert.equal(questCauseText(unread('Daily', 'Old.'), unread('Advanced', 'None.')), 'Daily: Old. · Advanced: None.')
  assert.equal(questCauseText(read, unread('Advanced', 'None.')), 'Advanced: None.')
  assert.equal(questCauseText(read, read), null)
})
