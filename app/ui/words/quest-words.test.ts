import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dailyQuest, NOON, quest } from '../../shared/quests/test-quests.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { buildDailyQuestRows } from './daily-quest-rows.ts'
import { questRowStatus } from './quest-status.ts'
import { describeQuestCategory, questDescription } from './quest-words.ts'

const descriptions: [prototypeId: number, count: number | null, text: string | null][] = [
  [110001, 1, 'Ascend a Champion 1 time'],
  [110001, 0, 'Ascend a Champion 0 times'],
  [110001, -1, null],
  [110001, Number.NaN, null],
  [110001, null, null],
  [110204, 2, 'Upgrade 2 Artifacts to Level ?'],
  [110005, 1, null],
  [5362001, 9, 'Use 2 Demon Lord Keys'],
]

for (const [id, count, text] of descriptions)
  test(`quest ${id} with ${count} reads ${text}`, () => assert.equal(questDescription(id, count), text))

test('a quest tells its category', () => {
  assert.equal(describeQuestCategory(quest(1, [], { AdvancedDailyTypeId: 5 })), 'advanced daily · arena')
  assert.equal(describeQuestCategory(quest(1, [], { CategoryId: 3 })), 'periodic (group unread)')
  assert.equal(describeQuestCategory(quest(1, [], { CategoryId: 3, PeriodicQuestGroupId: 9 })), 'periodic · group 9')
})

const silverKeys = { Class: 'QuestCompletionByResourceSpent', ResourceTypeId: 701, CountRequired: 5, CountCollected: 2 }
const tower = quest(5362005, [silverKeys])
const strange = quest(1, [{ AreaTypeId: 4 }, { AreaTypeId: 5 }])

const statuses: [quest: QuestRow, towerSwitch: boolean | null, status: string][] = [
  [tower, true, 'Use 5 Silver Keys in the Doom Tower | Doom Tower | 2/5'],
  [tower, false, 'Use 5 Silver Keys in the Doom Tower | Doom Tower | 2/5 - Doom Tower off'],
  [tower, null, 'Use 5 Silver Keys in the Doom Tower | Doom Tower | 2/5 - settings unavailable'],
  [
    quest(5362005, [{}]),
    false,
    'Use 5 Silver Keys in the Doom Tower | Doom Tower | Doom Tower off - Feature unavailable in bot',
  ],
  [quest(5369006, [{}]), true, 'Use 1 Abyss Key | null | Abyss Devourer automation unavailable'],
  [quest(5362000, []), null, 'Complete all available Advanced Quests | null | In progress'],
  [strange, null, 'Unknown quest (1) | null | Feature unavailable in bot'],
  [
    quest(1, [{ AreaTypeId: 4 }]),
    null,
    'Fight the Demon Lord | Demon Lord | Settings unavailable - Feature unavailable in bot',
  ],
  [quest(5366000, [{}]), null, 'Unlock a Mastery for any Champion | Daily quests | Manual'],
  [
    quest(5366000, [{}], { StateId: 30 }),
    null,
    'Unlock a Mastery for any Champion | Daily quests | Complete - rewards not collected',
  ],
]

for (const [row, doomTower, expected] of statuses)
  test(`the overview says: ${expected}`, () => {
    const { name, area, status } = questRowStatus(row, { 'Doom Tower': doomTower }, true)
    assert.equal([name, area, status].map(String).join(' | '), expected)
  })

const dailyCases: [quest: QuestRow, status: string | undefined][] = [
  [dailyQuest(110003, 3), 'supported'],
  [dailyQuest(110003, 3, {}, 3), 'complete'],
  [dailyQuest(110003, 3, {}, null), 'held'],
  [dailyQuest(110003, 3, { StateId: 10 }), 'held'],
  [dailyQuest(110003, 3, { TimeDeadlineUtc: '2026-03-05T14:00:00.000Z' }), 'held'],
  [dailyQuest(110003, 3, { TimeDeadlineUtc: NOON }), 'held'],
  [dailyQuest(110003, 4), 'unsupported'],
  [dailyQuest(110003, 4, { StateId: 30 }), 'complete'],
  [dailyQuest(110003, 3, { PeriodicQuestGroupId: null }), 'unsupported'],
  [dailyQuest(110003, 3, { PeriodicQuestGroupId: 2 }), undefined],
  [dailyQuest(110100, 9), 'supported'],
  [dailyQuest(110300, 0), 'unsupported'],
  [dailyQuest(110300, 2), 'supported'],
]

function dailyStatus(row: QuestRow, sampleAge = 0): string | undefined {
  const state = { Status: 'candidate-state-validated', Account: { AccountId: 1 }, QuestsError: null }
  const snapshot = { pid: 9, captured_utc: NOON, state: { ...state, Quests: { Quests: [row] } } }
  const reading = { runs: [], pid: 9, attached: true, sampleAge, now: Date.parse(NOON), freshness: 30_000 }
  return buildDailyQuestRows({ ...reading, snapshot: snapshot as unknown as SnapshotEnvelope })[0]?.status
}

for (const [index, [row, status]] of dailyCases.entries())
  test(`Daily quest ${row.PrototypeId} in form ${index} is ${status}`, () => assert.equal(dailyStatus(row), status))

test('an old sample holds what the routine could work', () => {
  assert.equal(dailyStatus(dailyQuest(110003, 3), 30_001), 'held')
})
