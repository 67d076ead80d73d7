import { boolean, type Infer, integer, list, nullable, record, string } from '../shape.ts'
import { resourceBalance } from './account.ts'

/** What only an interpreted objective tells about itself. */
const objectiveFacts = {
  CountRequired: nullable(integer),
  CountCollected: nullable(integer),
  Code: nullable(integer),
  AreaTypeId: nullable(integer),
  RegionTypeId: nullable(integer),
  StageOrFloorNumber: nullable(integer),
  DifficultyId: nullable(integer),
  OnlyVictory: nullable(boolean),
  ResourceTypeId: nullable(integer),
  ResourceKindId: nullable(integer),
  PeriodicPrototypeId: nullable(integer),
  CurrentPoints: nullable(integer),
  NeedCollectPoints: nullable(integer),
}

export const OBJECTIVE_FACTS = Object.keys(objectiveFacts) as (keyof typeof objectiveFacts)[]

const objective = record({
  Class: string,
  /** 9 is complete. */
  CompletionStateId: integer,
  /** Whether the reader can interpret this class. */
  Interpreted: boolean,
  ...objectiveFacts,
})

const quest = record({
  QuestId: integer,
  PrototypeId: integer,
  /** 10 new, 20 in progress, 30 completed. */
  StateId: integer,
  IsRead: boolean,
  IsForced: boolean,
  PrizeGiven: boolean,
  TimeOpenedUtc: string,
  TimeStartedUtc: nullable(string),
  TimeDeadlineUtc: nullable(string),
  TimeCompletedUtc: nullable(string),
  CompletionCount: integer,
  /** 3 periodic, 16 advanced daily. */
  CategoryId: nullable(integer),
  AdvancedDailyTypeId: nullable(integer),
  /** 1 daily, 2 weekly, 3 monthly. */
  PeriodicQuestGroupId: nullable(integer),
  Objectives: list(objective),
  /** Null when the prize could not be read, which is not an empty prize. */
  PrizeResources: nullable(list(resourceBalance)),
})

/** Fewer rows than `TotalCount` mean that the reader cut the list. */
export const questsReading = record({ TotalCount: integer, Quests: list(quest) })

export type QuestObjective = Infer<typeof objective>
export type QuestRow = Infer<typeof quest>
export type QuestsReading = Infer<typeof questsReading>
