import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { QuestRow } from '../snapshot/quests.ts'
import { accessoryObjective, isSupportedAdvancedQuest, todaysAdvancedQuests } from './advanced-quests.ts'
import { deadlineCause, shapeCause } from './daily-quests.ts'
import { isQuestComplete } from './quest-completion.ts'
import { dailyQuest, NOON, quest, TONIGHT } from './test-quests.ts'

const silverKeys = { Class: 'QuestCompletionByResourceSpent', ResourceTypeId: 701, CountRequired: 5, CountCollected: 2 }
const tower = quest(5362005, [silverKeys])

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

test("today's quests end at midnight; one unknown deadline leaves the day unknown", () => {
  const today = quest(5362001, [], { TimeDeadlineUtc: TONIGHT })
  const later = quest(5362002, [], { TimeDeadlineUtc: '2026-03-06T00:00:00.000Z' })
  const milestone = quest(5361000, [])
  const now = Date.parse(NOON)
  assert.deepEqual(todaysAdvancedQuests([milestone, later, today], now), [today])
  assert.equal(todaysAdvancedQuests([today, quest(5362003, [])], now), null)
})

test('the accessory quest counts its attempts', () => {
  const attempts = { Class: 'QuestCompletionByAction', Code: 27, CountRequired: 4, CountCollected: 3 }
  assert.equal(accessoryObjective(quest(5366002, [attempts]))?.CountCollected, 3)
  for (const other of [
    { ...attempts, CountCollected: -1 },
    { ...attempts, CountRequired: 3 },
  ])
    assert.equal(accessoryObjective(quest(5366002, [other])), null)
  assert.equal(accessoryObjective(quest(5366003, [attempts])), null)
})

const dailyShapes: [quest: QuestRow, cause: string | null][] = [
  [dailyQuest(110102, 7), null],
  [dailyQuest(110102, 3), 'objective requires 3 points — the proven Campaign daily quest shape requires 7'],
  [dailyQuest(110101, 12), null],
  [dailyQuest(110300, 1), null],
  [dailyQuest(110300, 0), 'objective requires 0 points — the proven Daily shape requires 1'],
  [dailyQuest(110202, 1), 'no handler is proven for prototype 110202'],
  [quest(110003, []), 'periodic row carries no group value — Daily is not established'],
]

for (const [row, cause] of dailyShapes)
  test(`Daily quest ${row.PrototypeId}: ${cause ?? 'proven'}`, () => assert.equal(shapeCause(row), cause))

test('a deadline stands for the day in which it was read', () => {
  const noon = Date.parse(NOON)
  const hours = (count: number) => new Date(noon + count * 3_600_000).toISOString()
  assert.equal(deadlineCause(hours(25), noon, noon), null)
  assert.match(deadlineCause(hours(25.001), noon, noon) ?? '', /more than 25 h/)
  assert.match(deadlineCause(NOON, noon, noon) ?? '', /passed at capture/)
  assert.match(deadlineCause(hours(1), noon, Date.parse(hours(1))) ?? '', /passed since capture/)
})
