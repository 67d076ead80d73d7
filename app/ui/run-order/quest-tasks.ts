import type { ActionName } from '../../shared/actions.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import { instantOf } from '../../shared/time.ts'
import type { IconName } from '../look/icons.ts'
import { holdOn } from '../words/account-holds.ts'
import type { DailyQuestRow } from '../words/daily-quest-rows.ts'
import { selectionForActions } from '../words/routine-words.ts'

/** The tasks that the row of the Daily quests shows, with the handler that finds their quests */
const DAILY_QUEST_TASKS: { label: string; action: ActionName; anchorId: string; icon: IconName }[] = [
  { label: 'Tavern', action: 'tavern-upgrade', anchorId: 'quest-handler-tavern-upgrade', icon: 'mug' },
  { label: 'Artifacts', action: 'artifact-upgrade', anchorId: 'quest-handler-artifact-upgrade', icon: 'tunic' },
  { label: 'Shards', action: 'summon-champions', anchorId: 'quest-handler-summon-champions', icon: 'crystal' },
  { label: 'Campaign', action: 'campaign-daily', anchorId: 'quest-handler-campaign-daily', icon: 'map' },
]

interface QuestTask {
  label: string
  icon: IconName
  state: 'done' | 'blocked' | 'ready' | 'pending'
}

export interface QuestTasks {
  tasks: QuestTask[]
  /** Null while the quests are not read */
  done: number | null
}

export function questQuickViewStates(quests: DailyQuestRow[], routine: RoutineStatus | null, now: number): QuestTask[] {
  return DAILY_QUEST_TASKS.map(({ label, action, anchorId, icon }) => {
    const own = quests.filter(quest => quest.anchorId === anchorId)
    const row = selectionForActions(routine, [action])
    const blocked = holdOn(routine, [action]) !== null || row?.state === 'refused'
    const state = isDone(own, now)
      ? 'done'
      : blocked || own.some(({ status }) => status === 'held')
        ? 'blocked'
        : row?.state === 'ready'
          ? 'ready'
          : 'pending'
    return { label, icon, state }
  })
}

/** With two quests for one task, nobody can say which of them it is. */
function isDone([quest, ...others]: DailyQuestRow[], now: number): boolean {
  return quest?.status === 'complete' && others.length === 0 && instantOf(quest.deadline) > now
}
