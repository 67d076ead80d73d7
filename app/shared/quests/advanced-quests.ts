import type { QuestObjective, QuestRow } from '../snapshot/quests.ts'
import { instantOf, nextMidnight } from '../time.ts'

/** What the objective must say: each member one of the given values. Members that are not named do not matter. */
type Objective = { [Member in keyof QuestObjective]?: QuestObjective[Member] | QuestObjective[Member][] }

interface AdvancedQuest {
  /** The area, or the setting, that works the quest. */
  area: string
  /** The one objective that the automation can work, or its alternatives; absent when it can work none. */
  objective?: Objective | Objective[]
}

const anyStage = { StageOrFloorNumber: null, DifficultyId: null }

const spend = (objective: Objective): Objective => ({ Class: 'QuestCompletionByResourceSpent', ...objective })
const fight = (objective: Objective): Objective => ({ Class: 'QuestCompletionByBattle', ...objective })
const act = (Code: number, CountRequired: number): Objective => ({
  Class: 'QuestCompletionByAction',
  Code,
  CountRequired,
})

const classicFight = fight({ AreaTypeId: 3, RegionTypeId: [null, 301], CountRequired: 1, ...anyStage })
const tagFight = fight({ AreaTypeId: 6, RegionTypeId: [null, 601], CountRequired: 1, ...anyStage })
const cryptWin = fight({ AreaTypeId: 5, OnlyVictory: true, CountRequired: 1 })
const necropolis = fight({ AreaTypeId: 2, RegionTypeId: 216, OnlyVictory: true, CountRequired: 3, ...anyStage })
const grove = { ...necropolis, RegionTypeId: 217 }
const forgeCraft = { Class: 'QuestCompletionByForge', CountRequired: 1 }

/** The Advanced quests that an area works, by prototype id. */
const ADVANCED_QUESTS: Record<number, AdvancedQuest> = {
  5362001: { area: 'Demon Lord', objective: spend({ ResourceTypeId: 300, CountRequired: 2 }) },
  5362002: {
    area: 'Faction Wars',
    objective: spend({ ResourceKindId: 500, ResourceTypeId: null, CountRequired: 12 }),
  },
  5362003: {
    area: 'Dungeons & keeps',
    objective: { Class: 'QuestCompletionByLoot', AreaTypeId: 2, CountRequired: 3 },
  },
  5362004: { area: 'Tag Team Arena', objective: spend({ ResourceTypeId: 6, CountRequired: 5 }) },
  5362005: { area: 'Doom Tower', objective: spend({ ResourceTypeId: 701, CountRequired: 5 }) },
  5363000: { area: 'Demon Lord', objective: fight({ AreaTypeId: 4, OnlyVictory: false, CountRequired: 1 }) },
  5363001: {
    area: 'Demon Lord',
    objective: fight({ Code: 1, CountRequired: 8_000_000, AreaTypeId: [null, 4], RegionTypeId: null, ...anyStage }),
  },
  5363002: { area: 'Demon Lord', objective: fight({ AreaTypeId: 4, OnlyVictory: false, CountRequired: 50 }) },
  5363003: {
    area: 'Demon Lord',
    objective: fight({ AreaTypeId: 4, RegionTypeId: null, DifficultyId: null, CountRequired: 1 }),
  },
  5364000: { area: 'Faction Wars', objective: { ...cryptWin, CountRequired: 3 } },
  5364001: { area: 'Faction Wars', objective: cryptWin },
  5364002: { area: 'Faction Wars', objective: cryptWin },
  5364003: { area: 'Daily quests', objective: act(23, 3) },
  5365000: { area: 'Classic Arena', objective: classicFight },
  5365001: { area: 'Classic Arena', objective: classicFight },
  5365002: { area: 'Classic Arena', objective: { ...classicFight, OnlyVictory: true } },
  5365003: { area: 'Classic Arena', objective: classicFight },
  5365004: { area: 'Tag Team Arena', objective: tagFight },
  5365005: { area: 'Tag Team Arena', objective: tagFight },
  5365006: { area: 'Tag Team Arena', objective: { ...tagFight, OnlyVictory: true } },
  5365007: { area: 'Tag Team Arena', objective: tagFight },
  5365008: { area: 'Live Arena', objective: act(44, 1) },
  5366000: { area: 'Daily quests' },
  5366001: { area: 'Dungeons & keeps', objective: act(22, 1) },
  5366002: { area: 'Daily quests', objective: act(27, 4) },
  5366003: { area: 'Gear Selling', objective: act(25, 5) },
  5366004: {
    area: 'Daily quests',
    objective: { Class: 'QuestCompletionByArtifact', Code: 3, CountRequired: 1 },
  },
  5367000: { area: 'Forge', objective: forgeCraft },
  5367001: { area: 'Forge', objective: forgeCraft },
  5367002: {
    area: 'Faction Wars',
    objective: { Class: 'QuestCompletionByLoot', AreaTypeId: 5, CountRequired: 30 },
  },
  5367003: {
    area: 'Classic Arena',
    objective: [
      { Class: 'QuestCompletionByResourceGained', ResourceTypeId: 601, CountRequired: 30 },
      { ...classicFight, Class: 'QuestCompletionByLoot', AreaTypeId: [null, 3], CountRequired: 30 },
    ],
  },
  5367004: { area: 'Forge', objective: [forgeCraft, act(24, 1)] },
  5367005: { area: 'Forge', objective: forgeCraft },
  5367006: { area: 'Forge', objective: act(46, 1) },
  5368000: {
    area: 'Cursed City (Sintranos)',
    objective: fight({ AreaTypeId: 10, RegionTypeId: null, OnlyVictory: true, CountRequired: 2, ...anyStage }),
  },
  5368001: { area: 'Grim Forest', objective: spend({ ResourceTypeId: 10_000, CountRequired: 10 }) },
  5369001: { area: 'Dungeons & keeps', objective: necropolis },
  5369002: {
    area: 'Live Arena',
    objective: { Class: 'QuestCompletionByLiveArena', Code: 2, ResourceTypeId: null, CountRequired: 1 },
  },
  5369004: { area: 'Dungeons & keeps', objective: grove },
  5369005: { area: 'Iron Twins', objective: spend({ ResourceTypeId: 1101, CountRequired: 6 }) },
  5369007: { area: 'Dungeons & keeps', objective: necropolis },
  5369008: { area: 'Dungeons & keeps', objective: grove },
}

/** "Complete all available Advanced Quests": it completes with the others. */
const ALL_QUESTS = 5_362_000

export function advancedQuestArea(prototypeId: number): string | null {
  return ADVANCED_QUESTS[prototypeId]?.area ?? null
}

/** Whether the automation can work the quest in exactly the form that the game asks for. */
export function isSupportedAdvancedQuest({ PrototypeId, Objectives }: QuestRow): boolean {
  if (PrototypeId === ALL_QUESTS) return Objectives.length === 0
  const [objective, ...others] = Objectives
  const expected = ADVANCED_QUESTS[PrototypeId]?.objective
  if (!expected || !objective?.Interpreted || others.length > 0) return false
  return [expected].flat().some(alternative => matches(objective, alternative))
}

function matches(objective: QuestObjective, expected: Objective): boolean {
  return Object.entries(expected).every(([member, values]) =>
    [values].flat().includes(objective[member as keyof QuestObjective]),
  )
}

/** The quest to mix one potion of an affinity. */
export const POTION_QUEST_PROTOTYPE = 5_366_001

/** The quest to try to upgrade accessories. */
export const ACCESSORY_QUEST_PROTOTYPE = 5_366_002

/** The counted attempts of the accessory quest; null for any other quest, and when they were not read. */
export function accessoryObjective(quest: QuestRow): (QuestObjective & { CountCollected: number }) | null {
  const isAccessoryQuest = quest.CategoryId === 16 && quest.PrototypeId === ACCESSORY_QUEST_PROTOTYPE
  const [objective] = isAccessoryQuest && isSupportedAdvancedQuest(quest) ? quest.Objectives : []
  if (!objective || objective.CountCollected === null || objective.CountCollected < 0) return null
  return { ...objective, CountCollected: objective.CountCollected }
}

/** Milestones count other quests and last longer than a day. */
function isAdvancedMilestone({ CategoryId, AdvancedDailyTypeId, PrototypeId }: QuestRow): boolean {
  return CategoryId === 16 && (AdvancedDailyTypeId === 1 || (PrototypeId >= 5_361_000 && PrototypeId <= 5_361_004))
}

/** Those that end at the next 00:00 UTC; null when the deadline of one of them is unknown. */
export function todaysAdvancedQuests(quests: QuestRow[], now: number): QuestRow[] | null {
  const advanced = quests.filter(quest => quest.CategoryId === 16 && !isAdvancedMilestone(quest))
  const deadlines = advanced.map(quest => instantOf(quest.TimeDeadlineUtc))
  if (deadlines.some(Number.isNaN)) return null
  return advanced.filter((_, index) => deadlines[index] === nextMidnight(now))
}
