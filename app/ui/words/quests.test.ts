import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isQuestComplete } from '../../shared/quest-completion.ts'
import { OBJECTIVE_FACTS, type QuestObjective, type QuestRow } from '../../shared/snapshot/quests.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { isSupportedAdvancedQuest, todaysAdvancedQuests } from './advanced-quests.ts'
import { buildDailyQuestRows } from './daily-quests.ts'
import { questRowStatus } from './quest-status.ts'
import { describeQuestCategory, questDescription } from './quest-words.ts'

const unread = Object.fromEntries(OBJECTIVE_FACTS.map(fact => [fact, null]))

function objective(facts: Partial<QuestObjective>): QuestObjective {
  return { ...unread, Class: '', CompletionStateId: 0, Interpreted: true, ...facts } as QuestObjective
}

function quest(PrototypeId: number, objectives: Partial<QuestObjective>[], parts: Partial<QuestRow> = {}): QuestRow {
  const Objectives = objectives.map(objective)
  const row = { PrototypeId, StateId: 20, PrizeGiven: false, CategoryId: 16, PeriodicQuestGroupId: null, Objectives }
  return { ...row, AdvancedDailyTypeId: null, TimeDeadlineUtc: null, ...parts } as QuestRow
}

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

const crypt = { Class: 'QuestCompletionByBattle', AreaTypeId: 5, OnlyVictory: true, CountRequired: 1 }
const gained = { Class: 'QuestCompletionByResourceGained', ResourceTypeId: 601, CountRequired: 30 }
const shapes: [quest: QuestRow, supported: boolean][] = [
  [tower, true],
  [quest(5362005, [silverKeys, silverKeys]), false],
  [quest(5362005, [{ ...silverKeys, Interpreted: false }]), false],
  [quest(5364001, [crypt]), true],
  [quest(5364001, [{ ...crypt, OnlyVictory: null }]), false],
  [quest(5367003, [gained]), true],
  [quest(5367003, [{ ...gained, Class: 'QuestCompletionByLoot', RegionTypeId: 301 }]), true],
  [quest(5367003, [{ ...gained, Class: 'QuestCompletionByLoot', RegionTypeId: 302 }]), false],
  [quest(5363004, [gained]), false],
]

for (const [index, [row, supported]] of shapes.entries())
  test(`quest ${row.PrototypeId} in form ${index} is ${supported ? '' : 'not '}supported`, () =>
    assert.equal(isSupportedAdvancedQuest(row), supported))

test('an objective counts as reached before the quest has moved on', () => {
  assert.equal(isQuestComplete(quest(1, [{ CountCollected: 5, CountRequired: 5 }])), true)
  assert.equal(isQuestComplete(quest(1, [{ CountCollected: 5, CountRequired: 5, Interpreted: false }])), false)
  assert.equal(isQuestComplete(quest(1, [{ CountCollected: 0, CountRequired: 0 }])), false)
  assert.equal(isQuestComplete(quest(1, [])), false)
})

const captured = '2026-03-04T12:00:00.000Z'
const now = Date.parse(captured)
const tonight = '2026-03-05T00:00:00.000Z'

test("today's quests end at midnight; one unknown deadline leaves the day unknown", () => {
  const today = quest(5362001, [], { TimeDeadlineUtc: tonight })
  const later = quest(5362002, [], { TimeDeadlineUtc: '2026-03-06T00:00:00.000Z' })
  const milestone = quest(5361000, [])
  assert.deepEqual(todaysAdvancedQuests([milestone, later, today], now), [today])
  assert.equal(todaysAdvancedQuests([today, quest(5362003, [])], now), null)
})

function dailyQuest(id: number, need: number, parts: Partial<QuestRow> = {}, points: number | null = 1): QuestRow {
  const facts = { Class: 'QuestCompletionPeriodic', PeriodicPrototypeId: id, NeedCollectPoints: need }
  const daily = { CategoryId: 3, PeriodicQuestGroupId: 1, TimeDeadlineUtc: tonight }
  return quest(id, [{ ...facts, CurrentPoints: points }], { ...daily, ...parts })
}

const dailyCases: [quest: QuestRow, status: string | undefined][] = [
  [dailyQuest(110003, 3), 'supported'],
  [dailyQuest(110003, 3, {}, 3), 'complete'],
  [dailyQuest(110003, 3, {}, null), 'held'],
  [dailyQuest(110003, 3, { StateId: 10 }), 'held'],
  [dailyQuest(110003, 3, { TimeDeadlineUtc: '2026-03-05T14:00:00.000Z' }), 'held'],
  [dailyQuest(110003, 3, { TimeDeadlineUtc: captured }), 'held'],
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
  const snapshot = { pid: 9, captured_utc: captured, state: { ...state, Quests: { Quests: [row] } } }
  const reading = { runs: [], pid: 9, attached: true, sampleAge, now, freshness: 30_000 }
  return buildDailyQuestRows({ ...reading, snapshot: snapshot as unknown as SnapshotEnvelope })[0]?.status
}

for (const [index, [row, status]] of dailyCases.entries())
  test(`Daily quest ${row.PrototypeId} in form ${index} is ${status}`, () => assert.equal(dailyStatus(row), status))

test('an old sample holds what the routine could work', () => {
  assert.equal(dailyStatus(dailyQuest(110003, 3), 30_001), 'held')
})
