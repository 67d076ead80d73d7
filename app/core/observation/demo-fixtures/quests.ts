import type { QuestObjective, QuestRow, QuestsReading, SnapshotState } from '../../../shared/snapshot/snapshot.ts'
import { nextMidnight, stamp } from '../../../shared/time.ts'

const DAILY = 1
const WEEKLY = 2
const NEW = 10
const IN_PROGRESS = 20
const COMPLETED = 30

const unreadable: Record<number, string> = {
  102: 'Quests data pointer is null; the quests family is not initialized on this client.',
  103: 'Process memory could not be read for this fixture client.',
  105: 'QUESTS_LIST_NULL: OpenedStates is null; quest state cannot be read.',
}

export function demoQuests(pid: number, now: number): Pick<SnapshotState, 'QuestsError' | 'Quests'> {
  const error = unreadable[pid]
  if (error) return { QuestsError: error, Quests: null }
  const deadline = stamp(nextMidnight(now))
  return { QuestsError: null, Quests: pid === 104 ? questsB(deadline) : questsA(deadline) }
}

function questsA(deadline: string): QuestsReading {
  return {
    TotalCount: 3,
    Quests: [
      questRow({
        QuestId: 101,
        PrototypeId: 5363000,
        StateId: IN_PROGRESS,
        CategoryId: 16,
        AdvancedDailyTypeId: 3,
        TimeDeadlineUtc: deadline,
        Objectives: [
          objectiveRow({
            Class: 'QuestCompletionByBattle',
            CountRequired: 1,
            CountCollected: 0,
            AreaTypeId: 4,
            OnlyVictory: false,
          }),
        ],
        PrizeResources: [{ ResourceTypeId: 701, Name: 'DoomTowerSilverKey', Amount: 2 }],
      }),
      questRow({
        QuestId: 102,
        PrototypeId: 110300,
        StateId: COMPLETED,
        CategoryId: 3,
        PeriodicQuestGroupId: DAILY,
        TimeDeadlineUtc: '2026-11-14T05:00:00Z',
        Objectives: [
          objectiveRow({
            Class: 'QuestCompletionPeriodic',
            CompletionStateId: 9,
            PeriodicPrototypeId: 110300,
            CurrentPoints: 4,
            NeedCollectPoints: 7,
          }),
        ],
      }),
      questRow({
        QuestId: 103,
        PrototypeId: 9003,
        StateId: COMPLETED,
        PrizeGiven: true,
        CategoryId: 3,
        PeriodicQuestGroupId: WEEKLY,
      }),
    ],
  }
}

function questsB(deadline: string): QuestsReading {
  return {
    TotalCount: 3,
    Quests: [
      questRow({
        QuestId: 201,
        PrototypeId: 5362001,
        StateId: NEW,
        CategoryId: 16,
        AdvancedDailyTypeId: 9,
        TimeDeadlineUtc: deadline,
        Objectives: [
          objectiveRow({
            Class: 'QuestCompletionByResourceSpent',
            CountRequired: 2,
            CountCollected: 0,
            ResourceTypeId: 300,
          }),
        ],
      }),
      questRow({
        QuestId: 202,
        PrototypeId: 5367005,
        StateId: COMPLETED,
        PrizeGiven: true,
        CategoryId: 16,
        AdvancedDailyTypeId: 7,
        TimeDeadlineUtc: deadline,
        Objectives: [
          objectiveRow({ Class: 'QuestCompletionBySomeUnmappedKind', CompletionStateId: 9, Interpreted: false }),
        ],
      }),
      questRow({
        QuestId: 203,
        PrototypeId: 110100,
        StateId: IN_PROGRESS,
        CategoryId: 3,
        PeriodicQuestGroupId: DAILY,
        Objectives: [
          objectiveRow({
            Class: 'QuestCompletionPeriodic',
            PeriodicPrototypeId: 110100,
            CurrentPoints: 0,
            NeedCollectPoints: 3,
          }),
        ],
      }),
    ],
  }
}

function questRow(stated: Partial<QuestRow> & Pick<QuestRow, 'QuestId' | 'PrototypeId' | 'StateId'>): QuestRow {
  return {
    IsRead: stated.StateId === COMPLETED,
    IsForced: false,
    PrizeGiven: false,
    TimeOpenedUtc: '2026-11-13T05:30:00Z',
    TimeStartedUtc: stated.StateId === NEW ? null : '2026-11-13T06:00:00Z',
    TimeDeadlineUtc: null,
    TimeCompletedUtc: stated.StateId === COMPLETED ? '2026-11-13T07:00:00Z' : null,
    CompletionCount: stated.Objectives?.length ?? 0,
    CategoryId: null,
    AdvancedDailyTypeId: null,
    PeriodicQuestGroupId: null,
    Objectives: [],
    PrizeResources: null,
    ...stated,
  }
}

function objectiveRow(stated: Partial<QuestObjective>): QuestObjective {
  return {
    Class: '',
    CompletionStateId: 0,
    Interpreted: true,
    CountRequired: null,
    CountCollected: null,
    Code: null,
    AreaTypeId: null,
    RegionTypeId: null,
    StageOrFloorNumber: null,
    DifficultyId: null,
    OnlyVictory: null,
    ResourceTypeId: null,
    ResourceKindId: null,
    PeriodicPrototypeId: null,
    CurrentPoints: null,
    NeedCollectPoints: null,
    ...stated,
  }
}
