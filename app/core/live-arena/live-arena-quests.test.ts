import assert from 'node:assert/strict'
import test from 'node:test'
import { FINISH_QUEST, WIN_QUEST } from '../../shared/live-arena-history.ts'
import { quest } from '../../shared/quests/test-quests.ts'
import type { QuestRow } from '../../shared/snapshot/snapshot.ts'
import {
  confirmRankedQuestCredits,
  pendingRankedQuestCredits,
  questsToAdvance,
  rankedQuestRows,
} from './live-arena-quests.ts'

const noon = Date.parse('2026-01-01T12:00:00Z')
const once = { CountRequired: 1, CountCollected: 0, Code: 44, Class: 'QuestCompletionByAction' }
const won = { ...once, Code: 2, Class: 'QuestCompletionByLiveArena' }
const today = { QuestId: 1, TimeDeadlineUtc: '2026-01-02T00:00:00Z' }
const finish = quest(FINISH_QUEST, [once], today)
const win = quest(WIN_QUEST, [won], { ...today, QuestId: 2 })

const read = (quests: QuestRow[], at = noon, TotalCount = quests.length) =>
  rankedQuestRows({ Quests: { TotalCount, Quests: quests } }, at)
const prototypes = (rows: { prototypeId: number }[]) => rows.map(row => row.prototypeId)

const readings: [what: string, found: number[], rows: { prototypeId: number }[]][] = [
  ['both quests, the finish first', [FINISH_QUEST, WIN_QUEST], read([win, finish])],
  ['none of a list that was cut', [], read([win, finish], noon, 3)],
  ['none that ended at midnight', [], read([win, finish], Date.parse(today.TimeDeadlineUtc))],
  ['those of a day that is about to end', [FINISH_QUEST], read([finish], Date.parse(today.TimeDeadlineUtc) - 1)],
  ['none of two alike', [WIN_QUEST], read([finish, win, { ...finish, QuestId: 3 }])],
  ['none that asks for two things', [FINISH_QUEST], read([finish, quest(WIN_QUEST, [won, won], today)])],
  ['none that asks for something else', [], read([quest(FINISH_QUEST, [won], today)])],
]
for (const [what, found, rows] of readings) test(`reads ${what}`, () => assert.deepEqual(prototypes(rows), found))

test('a match moves on the quests that its outcome earns, and only those of its day', () => {
  const open = questsToAdvance(read([finish, win]))
  const done = read([
    quest(FINISH_QUEST, [{ ...once, CountCollected: 1 }], today),
    quest(WIN_QUEST, [{ ...won, CountCollected: 1 }], { ...today, QuestId: 2 }),
  ])
  assert.deepEqual(questsToAdvance(done), [])
  assert.deepEqual(confirmRankedQuestCredits(open, done, 'win'), open)
  assert.deepEqual(prototypes(confirmRankedQuestCredits(open, done, 'loss')), [FINISH_QUEST])
  const renewed = done.map(row => ({ ...row, questId: 9 }))
  assert.deepEqual(confirmRankedQuestCredits(open, renewed, 'win'), [])
  assert.deepEqual(prototypes(pendingRankedQuestCredits(open, 'win', open.slice(0, 1))), [WIN_QUEST])
})
