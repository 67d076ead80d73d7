import type { ActionRun } from '../../shared/actions.ts'
import { reachedCount } from '../../shared/quest-completion.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { runningRunsFor } from './action-words.ts'

/** The longest that a Daily quest can still run when it is read: a day and the hour around a reset. */
const LONGEST_DAY_MS = 90_000_000

/** Completes together with the other Daily quests. */
const ALL_DAILY_QUESTS = 110_300

interface DailyQuestHandler {
  /** The points that the quest must ask for; null takes any count. */
  points: number | null
  /** The element that shows the handler, by which the quick view finds its quests. */
  anchorId: string
}

/** The Daily quests that the routine is proven to work, by prototype id. */
const DAILY_QUEST_HANDLERS: Record<number, DailyQuestHandler> = {
  110000: { points: 3, anchorId: 'quest-handler-summon-champions' },
  110003: { points: 3, anchorId: 'quest-handler-tavern-upgrade' },
  110100: { points: null, anchorId: 'quest-handler-classic-arena-farming' },
  110101: { points: null, anchorId: 'quest-handler-classic-arena-farming' },
  110102: { points: 7, anchorId: 'quest-handler-campaign-daily' },
  110103: { points: 3, anchorId: 'quest-handler-campaign-daily' },
  110200: { points: 1, anchorId: 'quest-handler-market-shards' },
  110203: { points: 4, anchorId: 'quest-handler-artifact-upgrade' },
}

/** `held`: the routine could work it, but not from this reading. */
export type DailyQuestStatus = 'complete' | 'unsupported' | 'held' | 'supported'

export interface DailyQuestRow {
  status: DailyQuestStatus
  deadline: string | null
  anchorId: string | null
}

export interface DailyQuestReading {
  snapshot: SnapshotEnvelope | null
  runs: ActionRun[]
  pid: number
  attached: boolean
  sampleAge: number | null
  now: number
  /** The greatest sample age to go by. */
  freshness: number
}

export function buildDailyQuestRows(reading: DailyQuestReading): DailyQuestRow[] {
  const { snapshot, now } = reading
  const quests = snapshot?.state.Quests?.Quests ?? []
  const withheld = isWithheld(reading)
  const capturedAt = Date.parse(snapshot?.captured_utc ?? '')
  return quests.filter(isDailyQuest).map(quest => {
    const workable = !withheld && quest.StateId === 20 && isCurrentDeadline(quest.TimeDeadlineUtc, capturedAt, now)
    return {
      status: statusOf(quest, workable),
      deadline: quest.TimeDeadlineUtc,
      anchorId: DAILY_QUEST_HANDLERS[quest.PrototypeId]?.anchorId ?? null,
    }
  })
}

/** A group that was not read may be the daily one. */
function isDailyQuest({ CategoryId, PeriodicQuestGroupId }: QuestRow): boolean {
  return CategoryId === 3 && (PeriodicQuestGroupId === null || PeriodicQuestGroupId === 1)
}

function statusOf(quest: QuestRow, workable: boolean): DailyQuestStatus {
  if (isDailyQuestComplete(quest)) return 'complete'
  if (!hasProvenShape(quest)) return 'unsupported'
  return workable && quest.Objectives[0]?.CurrentPoints != null ? 'supported' : 'held'
}

function isWithheld({ snapshot, runs, pid, attached, sampleAge, freshness }: DailyQuestReading): boolean {
  const state = snapshot?.state
  return (
    !attached ||
    snapshot?.pid !== pid ||
    state?.QuestsError !== null ||
    state.Status !== 'candidate-state-validated' ||
    !state.Account ||
    sampleAge === null ||
    !(sampleAge >= 0 && sampleAge <= freshness) ||
    runningRunsFor(runs, pid, state.Account.AccountId).length > 0
  )
}

export function isDailyQuestComplete(quest: QuestRow): boolean {
  if (quest.StateId === 30 || quest.PrizeGiven) return true
  const [objective] = quest.Objectives
  if (!objective || !hasProvenShape(quest)) return false
  const { CompletionStateId, CurrentPoints, NeedCollectPoints } = objective
  return CompletionStateId === 9 || reachedCount(CurrentPoints, NeedCollectPoints)
}

/** Whether the quest asks for exactly what its handler is known to do. */
function hasProvenShape({ PrototypeId, PeriodicQuestGroupId, Objectives }: QuestRow): boolean {
  const [objective, ...others] = Objectives
  if (PeriodicQuestGroupId === null || !objective?.Interpreted || others.length > 0) return false
  const { Class, PeriodicPrototypeId, NeedCollectPoints } = objective
  if (Class !== 'QuestCompletionPeriodic' || PeriodicPrototypeId !== PrototypeId || !NeedCollectPoints) return false
  const handler = DAILY_QUEST_HANDLERS[PrototypeId]
  if (!handler) return PrototypeId === ALL_DAILY_QUESTS && NeedCollectPoints >= 1
  return handler.points === null ? NeedCollectPoints >= 1 : NeedCollectPoints === handler.points
}

/** Whether the deadline is that of the day in which the quest was read, and still ahead. */
function isCurrentDeadline(deadline: string | null, capturedAt: number, now: number): boolean {
  const endsAt = Date.parse(deadline ?? '')
  return endsAt > capturedAt && endsAt > now && endsAt - capturedAt <= LONGEST_DAY_MS
}
