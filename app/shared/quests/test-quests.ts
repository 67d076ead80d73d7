import { OBJECTIVE_FACTS, type QuestObjective, type QuestRow } from '../snapshot/quests.ts'

/** When the tests read the quests, and when that day ends. */
export const NOON = '2026-03-04T12:00:00.000Z'
export const TONIGHT = '2026-03-05T00:00:00.000Z'

const unread = Object.fromEntries(OBJECTIVE_FACTS.map(fact => [fact, null]))

function objective(facts: Partial<QuestObjective>): QuestObjective {
  return { ...unread, Class: '', CompletionStateId: 0, Interpreted: true, ...facts } as QuestObjective
}

export function quest(
  PrototypeId: number,
  objectives: Partial<QuestObjective>[],
  parts: Partial<QuestRow> = {},
): QuestRow {
  const Objectives = objectives.map(objective)
  const row = { PrototypeId, StateId: 20, PrizeGiven: false, CategoryId: 16, PeriodicQuestGroupId: null, Objectives }
  return { ...row, AdvancedDailyTypeId: null, TimeDeadlineUtc: null, ...parts } as QuestRow
}

/** A Daily quest that asks for points. */
export function dailyQuest(
  id: number,
  need: number,
  parts: Partial<QuestRow> = {},
  points: number | null = 1,
): QuestRow {
  const facts = { Class: 'QuestCompletionPeriodic', PeriodicPrototypeId: id, NeedCollectPoints: need }
  const daily = { CategoryId: 3, PeriodicQuestGroupId: 1, TimeDeadlineUtc: TONIGHT }
  return quest(id, [{ ...facts, CurrentPoints: points }], { ...daily, ...parts })
}
