import type { QuestObjective, QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import type { Account } from './account.ts'
import { advanceQuest, completeQuest } from './quests.ts'

/** Something that an account did, in the terms by which quests count it. */
export type Deed = Pick<QuestObjective, 'Class'> & Partial<Pick<QuestObjective, Distinction | 'OnlyVictory'>>

type Distinction = (typeof DISTINCTIONS)[number]

const DISTINCTIONS = [
  'Code',
  'AreaTypeId',
  'RegionTypeId',
  'ResourceTypeId',
  'ResourceKindId',
  'PeriodicPrototypeId',
] as const

/** The quests that are complete when all others of their day are. */
const ALL_DAILY_QUESTS = 110300
const ALL_ADVANCED_QUESTS = 5362000

/** What a quest of the day, the week or the month with this prototype asks for. */
export function daily(PeriodicPrototypeId: number): Deed {
  return { Class: 'QuestCompletionPeriodic', PeriodicPrototypeId }
}

export function battle(AreaTypeId: number, OnlyVictory: boolean, RegionTypeId?: number): Deed {
  return { Class: 'QuestCompletionByBattle', AreaTypeId, OnlyVictory, RegionTypeId }
}

export function doing(Code: number): Deed {
  return { Class: 'QuestCompletionByAction', Code }
}

/** Lets every open quest count a deed that was done so many times. */
export function countDeed(account: Account, deed: Deed, times: number, now: number): void {
  const { Class, AreaTypeId: area } = deed
  if (Class === 'QuestCompletionByBattle' && area) account.battles[area] = (account.battles[area] ?? 0) + 1
  for (const quest of account.quests) {
    const [objective] = quest.Objectives
    if (!isOpen(quest) || !objective || !asksFor(objective, deed)) continue
    advanceQuest(quest, times, now)
    if (!isOpen(quest)) countCompletion(account, quest, now)
  }
}

/** Whether there was enough; otherwise nothing is spent. */
export function spend(account: Account, type: number, amount: number, now: number): boolean {
  if (!account.stock.spend(type, amount, now)) return false
  const deed = { Class: 'QuestCompletionByResourceSpent', ResourceTypeId: type, ResourceKindId: kindOf(type) }
  countDeed(account, deed, amount, now)
  return true
}

/** Takes the prize of a completed quest; false when there is none to take. */
export function claimPrize(account: Account, quest: QuestRow, now: number): boolean {
  if (quest.StateId !== 30 || quest.PrizeGiven) return false
  quest.PrizeGiven = true
  for (const { ResourceTypeId, Amount } of quest.PrizeResources ?? [])
    account.stock.gain(ResourceTypeId, Amount ?? 0, now)
  return true
}

export function isOpen({ StateId }: QuestRow): boolean {
  return StateId === 20
}

/** What an objective does not say does not matter to it. */
function asksFor(objective: QuestObjective, deed: Deed): boolean {
  if (objective.Class !== deed.Class || (objective.OnlyVictory && !deed.OnlyVictory)) return false
  return DISTINCTIONS.every(name => objective[name] === null || objective[name] === deed[name])
}

/** The keys of all crypts are of one kind. */
function kindOf(type: number): number {
  return Math.floor(type / 100) * 100
}

function countCompletion(account: Account, done: QuestRow, now: number): void {
  if (done.PeriodicQuestGroupId === 1) {
    countDeed(account, daily(ALL_DAILY_QUESTS), 1, now)
    for (const quest of account.quests)
      if (quest.PeriodicQuestGroupId !== null && quest.PeriodicQuestGroupId > 1) advanceQuest(quest, 1, now)
  }
  const advanced = account.quests.filter(quest => quest.CategoryId === done.CategoryId && quest.CategoryId === 16)
  const [last, ...open] = advanced.filter(isOpen)
  if (last?.PrototypeId === ALL_ADVANCED_QUESTS && open.length === 0) completeQuest(last, now)
}
