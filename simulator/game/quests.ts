import { resource } from '../../app/shared/resources.ts'
import { OBJECTIVE_FACTS } from '../../app/shared/snapshot/quests.ts'
import type { QuestObjective, QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import { DAY_MS, lastMidnight, nextMidnight, stamp } from '../../app/shared/time.ts'
import { balance } from './stock.ts'

type Facts = Partial<Omit<QuestObjective, 'Class' | 'CompletionStateId' | 'Interpreted'>>

interface QuestKind {
  prototype: number
  objective?: [className: string, facts: Facts]
  /** Resource types and amounts. */
  prize?: Record<number, number>
  /** What its row says about its place among the quests. */
  row?: Partial<QuestRow>
}

const PERIODIC = 3
const BATTLE_PASS = 15
const ADVANCED = 16

const battle = (facts: Facts): QuestKind['objective'] => ['QuestCompletionByBattle', facts]
const spending = (facts: Facts): QuestKind['objective'] => ['QuestCompletionByResourceSpent', facts]
const doing = (Code: number, CountRequired: number): QuestKind['objective'] => [
  'QuestCompletionByAction',
  { Code, CountRequired },
]
const crafting: QuestKind['objective'] = ['QuestCompletionByForge', { CountRequired: 1 }]

/** Advanced quests by their type: some are there every day, the others take turns. */
const advancedQuests: Record<number, QuestKind[]> = {
  2: [
    { prototype: 5362000 },
    { prototype: 5362001, objective: spending({ ResourceTypeId: 300, CountRequired: 2 }) },
    { prototype: 5362002, objective: spending({ ResourceKindId: 500, CountRequired: 12 }) },
    { prototype: 5362003, objective: ['QuestCompletionByLoot', { AreaTypeId: 2, CountRequired: 3 }] },
    { prototype: 5362004, objective: spending({ ResourceTypeId: 6, CountRequired: 5 }) },
    { prototype: 5362005, objective: spending({ ResourceTypeId: 701, CountRequired: 5 }) },
  ],
  3: [
    {
      prototype: 5363000,
      objective: battle({ AreaTypeId: 4, OnlyVictory: false, CountRequired: 1 }),
      prize: { [resource.doomTowerSilverKey]: 5 },
    },
    { prototype: 5363001, objective: battle({ AreaTypeId: 4, Code: 1, CountRequired: 8_000_000 }) },
    { prototype: 5363002, objective: battle({ AreaTypeId: 4, OnlyVictory: false, CountRequired: 50 }) },
  ],
  4: [
    { prototype: 5364000, objective: battle({ AreaTypeId: 5, OnlyVictory: true, CountRequired: 3 }) },
    { prototype: 5364001, objective: battle({ AreaTypeId: 5, OnlyVictory: true, CountRequired: 1 }) },
    { prototype: 5364003, objective: doing(23, 3) },
  ],
  5: [
    { prototype: 5365000, objective: battle({ AreaTypeId: 3, RegionTypeId: 301, CountRequired: 1 }) },
    { prototype: 5365005, objective: battle({ AreaTypeId: 6, RegionTypeId: 601, CountRequired: 1 }) },
    { prototype: 5365008, objective: doing(44, 1) },
  ],
  6: [
    { prototype: 5366001, objective: doing(22, 1) },
    { prototype: 5366002, objective: doing(27, 4), prize: { [resource.doomTowerSilverKey]: 5 } },
    { prototype: 5366003, objective: doing(25, 5) },
    { prototype: 5366004, objective: ['QuestCompletionByArtifact', { Code: 3, CountRequired: 1 }] },
  ],
  7: [
    { prototype: 5367000, objective: crafting },
    { prototype: 5367004, objective: doing(24, 1) },
    { prototype: 5367005, objective: crafting },
    { prototype: 5367006, objective: doing(46, 1) },
  ],
  8: [
    { prototype: 5368000, objective: battle({ AreaTypeId: 10, OnlyVictory: true, CountRequired: 2 }) },
    { prototype: 5368001, objective: spending({ ResourceTypeId: resource.distortedEnergy, CountRequired: 10 }) },
  ],
  9: [
    { prototype: 5369002, objective: ['QuestCompletionByLiveArena', { Code: 2, CountRequired: 1 }] },
    { prototype: 5369005, objective: spending({ ResourceTypeId: resource.fortressKey, CountRequired: 6 }) },
  ],
}

/** The advanced types of each weekday, Sunday first. */
const typesOfWeekday = [
  [2, 5, 9],
  [2, 3, 9],
  [2, 4, 9],
  [2, 5, 9],
  [2, 6, 9],
  [2, 7, 9],
  [2, 8, 9],
] as const

/** Quests that come and go together. Ids of one set never return in another. */
interface QuestSet {
  holds: (quest: QuestRow) => boolean
  from: (now: number) => number
  until: (now: number) => number
  kinds: (from: number, advancedTypes?: readonly number[]) => QuestKind[]
}

const questSets: QuestSet[] = [
  {
    holds: quest => quest.PeriodicQuestGroupId === 1 || quest.CategoryId === ADVANCED,
    from: lastMidnight,
    until: nextMidnight,
    kinds: (today, types) => [...dailyQuests(today), ...advancedQuestsOf(types ?? typesOfDay(today))],
  },
  {
    holds: quest => quest.PeriodicQuestGroupId === 2,
    from: weekStart,
    until: now => weekStart(now) + 7 * DAY_MS,
    kinds: () => [10, 20, 30, 40, 50].map((points, index) => periodic(2, 9001 + index, points)),
  },
  {
    holds: quest => quest.PeriodicQuestGroupId === 3,
    from: now => monthStart(now, 0),
    until: now => monthStart(now, 1),
    kinds: () => [40, 80, 120, 160, 200].map((points, index) => periodic(3, 9101 + index, points)),
  },
  {
    holds: quest => quest.CategoryId === BATTLE_PASS,
    from: now => monthStart(now, 0),
    until: now => monthStart(now, 1),
    kinds: () =>
      Array.from({ length: 24 }, (_, index) => ({
        prototype: 15_000 + index,
        objective: battle({ CountRequired: 5 + index }),
        row: { CategoryId: BATTLE_PASS },
      })),
  },
]

/**
 * The quests that are open at `now`: those that still run stay as they are, sets that are over start anew. The types of
 * Advanced quests are those of the weekday unless given.
 */
export function openQuests(quests: readonly QuestRow[], now: number, advancedTypes?: readonly number[]): QuestRow[] {
  return questSets.flatMap(({ holds, from, until, kinds }, set) => {
    const running = quests.filter(quest => holds(quest) && Date.parse(quest.TimeDeadlineUtc as string) > now)
    if (running.length > 0) return running
    const openedAt = from(now)
    const firstId = (openedAt / DAY_MS) * 1000 + set * 100
    return kinds(openedAt, advancedTypes).map((kind, index) => createQuest(firstId + index, kind, openedAt, until(now)))
  })
}

function weekStart(now: number): number {
  const daysSinceMonday = (new Date(now).getUTCDay() + 6) % 7
  return lastMidnight(now) - daysSinceMonday * DAY_MS
}

function monthStart(now: number, monthsLater: number): number {
  const date = new Date(now)
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + monthsLater)
}

/** Two campaign quests take turns; the last quest asks for all others. */
function dailyQuests(today: number): QuestKind[] {
  const campaign = (today / DAY_MS) % 2 === 0 ? periodic(1, 110102, 7) : periodic(1, 110103, 3)
  return [
    periodic(1, 110000, 3),
    periodic(1, 110003, 3),
    periodic(1, 110100, 5),
    periodic(1, 110200, 1),
    periodic(1, 110203, 4),
    campaign,
    periodic(1, 110300, 6),
  ]
}

function typesOfDay(today: number): readonly number[] {
  return typesOfWeekday[new Date(today).getUTCDay()] ?? []
}

function advancedQuestsOf(types: readonly number[]): QuestKind[] {
  return types.flatMap(type =>
    (advancedQuests[type] ?? []).map(kind => ({ ...kind, row: { CategoryId: ADVANCED, AdvancedDailyTypeId: type } })),
  )
}

function periodic(group: 1 | 2 | 3, prototype: number, points: number): QuestKind {
  return {
    prototype,
    objective: [
      'QuestCompletionPeriodic',
      { PeriodicPrototypeId: prototype, CurrentPoints: 0, NeedCollectPoints: points },
    ],
    prize: { [resource.gem]: 5 * group },
    row: { CategoryId: PERIODIC, PeriodicQuestGroupId: group },
  }
}

function createQuest(id: number, kind: QuestKind, openedAt: number, deadline: number): QuestRow {
  const { prototype, objective, prize, row } = kind
  return {
    QuestId: id,
    PrototypeId: prototype,
    StateId: 20,
    IsRead: false,
    IsForced: false,
    PrizeGiven: false,
    TimeOpenedUtc: stamp(openedAt),
    TimeStartedUtc: stamp(openedAt),
    TimeDeadlineUtc: stamp(deadline),
    TimeCompletedUtc: null,
    CompletionCount: 0,
    CategoryId: null,
    AdvancedDailyTypeId: null,
    PeriodicQuestGroupId: null,
    Objectives: objective ? [createObjective(...objective)] : [],
    PrizeResources: Object.entries(prize ?? { [resource.silver]: 25_000 }).map(([type, amount]) =>
      balance(Number(type), amount),
    ),
    ...row,
  }
}

const noFacts = Object.fromEntries(OBJECTIVE_FACTS.map(name => [name, null])) as Required<Facts>

function createObjective(Class: string, facts: Facts): QuestObjective {
  const counted = 'CountRequired' in facts ? { CountCollected: 0 } : {}
  return { Class, CompletionStateId: 0, Interpreted: true, ...noFacts, ...counted, ...facts }
}

/** Brings an open quest so many steps further; at its goal it is complete and its prize waits. */
export function advanceQuest(quest: QuestRow, steps: number, now: number): void {
  const [objective] = quest.Objectives
  if (quest.StateId !== 20 || !objective) return
  const [collected, required] =
    objective.NeedCollectPoints === null
      ? (['CountCollected', 'CountRequired'] as const)
      : (['CurrentPoints', 'NeedCollectPoints'] as const)
  const goal = objective[required] ?? 1
  objective[collected] = Math.min(goal, (objective[collected] ?? 0) + steps)
  if (objective[collected] < goal) return
  objective.CompletionStateId = 9
  completeQuest(quest, now)
}

export function completeQuest(quest: QuestRow, now: number): void {
  Object.assign(quest, { StateId: 30, CompletionCount: 1, TimeCompletedUtc: stamp(now) })
}
