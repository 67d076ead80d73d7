import { isSupportedAdvancedQuest } from '../../shared/quests/advanced-quests.ts'
import type { QuestObjective, QuestRow } from '../../shared/snapshot/quests.ts'
import { instantOf, lastMidnight, nextMidnight } from '../../shared/time.ts'
import type { AccountSample } from './routine-facts.ts'

export const IN_PROGRESS = 20
const OBJECTIVE_REACHED = 9

/** The quests of this kind that end with the day. */
export function questsOfTheDay({ quests, now }: AccountSample, prototype: number): QuestRow[] {
  const isToday = ({ CategoryId, PrototypeId, TimeDeadlineUtc }: QuestRow) =>
    CategoryId === 16 && PrototypeId === prototype && instantOf(TimeDeadlineUtc) === nextMidnight(now)
  return quests?.filter(isToday) ?? []
}

/** The day's Advanced quest of this kind, if it asks for exactly what is known. */
export function questOfTheDay(sample: AccountSample, prototype: number): QuestRow | null {
  const [quest, ...others] = questsOfTheDay(sample, prototype)
  return quest && others.length === 0 && isSupportedAdvancedQuest(quest) ? quest : null
}

/** How much of it the game has counted; null when nothing is left to do. */
export function openCount({ StateId, PrizeGiven, QuestId, Objectives }: QuestRow): number | null {
  const { CompletionStateId, CountCollected, CountRequired } = Objectives[0] as QuestObjective
  if (StateId !== IN_PROGRESS || PrizeGiven || QuestId < 1 || CompletionStateId === OBJECTIVE_REACHED) return null
  return CountCollected !== null && CountCollected >= 0 && CountCollected < (CountRequired ?? 0) ? CountCollected : null
}

/** Whether the sample belongs to the day that it is now. */
export function isOfToday({ capturedAt, now }: AccountSample): boolean {
  return lastMidnight(capturedAt) === lastMidnight(now)
}
