import type { QuestObjective, QuestRow } from '../snapshot/quests.ts'

/** The game can report an objective as reached before it moves the quest itself on. */
export function isQuestComplete(quest: QuestRow): boolean {
  if (isMarkedComplete(quest)) return true
  return quest.Objectives.length > 0 && quest.Objectives.every(isObjectiveComplete)
}

/** Whether the game counts the quest itself as complete. */
export function isMarkedComplete({ StateId, PrizeGiven }: QuestRow): boolean {
  return StateId === 30 || PrizeGiven
}

function isObjectiveComplete(objective: QuestObjective): boolean {
  if (objective.CompletionStateId === 9) return true
  const { Interpreted, CurrentPoints, NeedCollectPoints, CountCollected, CountRequired } = objective
  return Interpreted && (reachedCount(CurrentPoints, NeedCollectPoints) || reachedCount(CountCollected, CountRequired))
}

/** A requirement of zero is never reached. */
export function reachedCount(current: number | null, required: number | null): boolean {
  return current !== null && required !== null && required > 0 && current >= required
}
