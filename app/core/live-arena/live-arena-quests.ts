import {
  FINISH_QUEST,
  type MatchOutcome,
  type RankedQuest,
  rankedQuest,
  WIN_QUEST,
} from '../../shared/live-arena-history.ts'
import { fits } from '../../shared/shape.ts'
import type { QuestObjective, QuestRow, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf, nextMidnight } from '../../shared/time.ts'

const ADVANCED_DAILY = 16
const IN_PROGRESS = 20
const COMPLETED = 30
const OBJECTIVE_COMPLETE = 9

/** A quest of today as it stands now. */
export interface RankedQuestRow extends RankedQuest {
  /** 1 once a match has counted. */
  count: number
  /** It still waits for progress and for its prize. */
  open: boolean
}

type Prototype = RankedQuest['prototypeId']

const objectives: [prototypeId: Prototype, isRanked: (objective: QuestObjective) => boolean][] = [
  [FINISH_QUEST, ({ Class, Code }) => Class === 'QuestCompletionByAction' && Code === 44],
  [
    WIN_QUEST,
    ({ Class, Code, ResourceTypeId }) =>
      Class === 'QuestCompletionByLiveArena' && Code === 2 && ResourceTypeId === null,
  ],
]

/** Today's quests for ranked matches; none when the quest list was cut or not read. */
export function rankedQuestRows({ Quests }: Pick<SnapshotState, 'Quests'>, capturedAt: number): RankedQuestRow[] {
  if (!Quests || Quests.Quests.length !== Quests.TotalCount) return []
  const deadline = nextMidnight(capturedAt)
  const today = Quests.Quests.filter(
    quest => quest.CategoryId === ADVANCED_DAILY && instantOf(quest.TimeDeadlineUtc) === deadline,
  )
  return objectives.flatMap(([prototypeId, isRanked]) => {
    const [quest, ...others] = today.filter(row => row.PrototypeId === prototypeId)
    const objective = quest && others.length === 0 ? soleObjective(quest) : null
    const named = { prototypeId, questId: quest?.QuestId, deadline }
    if (!quest || !objective || !isRanked(objective) || !fits(rankedQuest, named)) return []
    const open =
      quest.StateId === IN_PROGRESS && !quest.PrizeGiven && objective.CompletionStateId !== OBJECTIVE_COMPLETE
    return { ...named, count: Number(objective.CountCollected), open }
  })
}

/** The one thing that a readable quest asks for, to be done once. */
function soleObjective({ StateId, Objectives }: QuestRow): QuestObjective | null {
  const [objective, ...others] = Objectives
  if (!objective || others.length > 0 || ![IN_PROGRESS, COMPLETED].includes(StateId)) return null
  const { CountRequired, CountCollected } = objective
  return CountRequired === 1 && (CountCollected === 0 || CountCollected === 1) ? objective : null
}

/** What the next match can move on. */
export function questsToAdvance(rows: RankedQuestRow[]): RankedQuest[] {
  return rows
    .filter(row => row.open && row.count === 0)
    .map(({ prototypeId, questId, deadline }) => ({ prototypeId, questId, deadline }))
}

/** The quests that a match with this outcome must still move on. */
export function pendingRankedQuestCredits(
  quests: RankedQuest[],
  outcome: MatchOutcome | null,
  known: RankedQuest[] = [],
): RankedQuest[] {
  return quests.filter(
    ({ prototypeId }) =>
      (outcome === 'win' || (outcome === 'loss' && prototypeId === FINISH_QUEST)) &&
      !known.some(credit => credit.prototypeId === prototypeId),
  )
}

/** The quests that the game has moved on since. */
export function confirmRankedQuestCredits(
  quests: RankedQuest[],
  rows: RankedQuestRow[],
  outcome: MatchOutcome,
): RankedQuest[] {
  return pendingRankedQuestCredits(quests, outcome).filter(quest =>
    rows.some(
      ({ prototypeId, questId, deadline, count }) =>
        prototypeId === quest.prototypeId && questId === quest.questId && deadline === quest.deadline && count === 1,
    ),
  )
}
