import type { QuestRow } from '../snapshot/quests.ts'
import { DAY_IDENTITY_MAX_MS, instantOf } from '../time.ts'
import { isMarkedComplete, reachedCount } from './quest-completion.ts'

interface DailyQuestHandler {
  name: string
  /** The points that the quest must ask for; null takes any count. */
  points: number | null
  /** The element that shows the handler, by which the quick view finds its quests. */
  anchorId: string
}

const campaign = { name: 'Campaign daily quest', anchorId: 'quest-handler-campaign-daily' }
const arena = { name: 'Classic Arena farming', points: null, anchorId: 'quest-handler-classic-arena-farming' }

/** The Daily quests that the routine is proven to work, by prototype id. */
export const DAILY_QUEST_HANDLERS: Partial<Record<number, DailyQuestHandler>> = {
  110000: { name: 'Summon champions', points: 3, anchorId: 'quest-handler-summon-champions' },
  110003: { name: 'Tavern upgrade', points: 3, anchorId: 'quest-handler-tavern-upgrade' },
  110100: arena,
  110101: arena,
  110102: { ...campaign, points: 7 },
  110103: { ...campaign, points: 3 },
  110200: { name: 'Market shard purchase', points: 1, anchorId: 'quest-handler-market-shards' },
  110203: { name: 'Artifact upgrade', points: 4, anchorId: 'quest-handler-artifact-upgrade' },
}

/** Completes together with the other Daily quests. */
const ALL_DAILY_QUESTS = 110_300

/** A group that was not read may be the daily one. */
export function isDailyQuest({ CategoryId, PeriodicQuestGroupId }: QuestRow): boolean {
  return CategoryId === 3 && (PeriodicQuestGroupId === null || PeriodicQuestGroupId === 1)
}

export function isDailyQuestComplete(quest: QuestRow): boolean {
  if (isMarkedComplete(quest)) return true
  const [objective] = quest.Objectives
  if (!objective || shapeCause(quest)) return false
  return objective.CompletionStateId === 9 || reachedCount(objective.CurrentPoints, objective.NeedCollectPoints)
}

/** Why a Daily quest does not ask for exactly what its handler is known to do; null when it does. */
export function shapeCause({ PrototypeId, PeriodicQuestGroupId, Objectives }: QuestRow): string | null {
  const [objective, ...others] = Objectives
  if (PeriodicQuestGroupId === null) return 'periodic row carries no group value — Daily is not established'
  if (!objective) return 'no completion row read on this quest'
  if (others.length > 0) return `${Objectives.length} completion rows read — proven Daily handlers expect exactly one`
  if (!objective.Interpreted) return 'objective row is uninterpreted — no admitted offsets on this build'
  const { Class, PeriodicPrototypeId, NeedCollectPoints } = objective
  if (Class !== 'QuestCompletionPeriodic')
    return `objective class ${Class} — proven Daily handlers use QuestCompletionPeriodic`
  if (PeriodicPrototypeId === null) return 'objective carries no periodic prototype id'
  if (PeriodicPrototypeId !== PrototypeId)
    return `objective periodic prototype ${PeriodicPrototypeId} does not match the row prototype ${PrototypeId}`
  if (NeedCollectPoints === null) return 'required points not read on this objective'
  const handler = DAILY_QUEST_HANDLERS[PrototypeId]
  if (!handler && PrototypeId !== ALL_DAILY_QUESTS) return `no handler is proven for prototype ${PrototypeId}`
  const points = handler?.points ?? Math.max(1, NeedCollectPoints)
  if (NeedCollectPoints === points) return null
  return `objective requires ${NeedCollectPoints} points — the proven ${handler?.name ?? 'Daily'} shape requires ${points}`
}

/** Why a deadline is not that of the day in which the quest was read, or no longer ahead; null when it is. */
export function deadlineCause(deadline: string | null, capturedAt: number, now: number): string | null {
  if (deadline === null) return 'row carries no deadline — reset identity unknown'
  const endsAt = instantOf(deadline)
  if (Number.isNaN(endsAt)) return `deadline "${deadline}" is not a readable UTC instant`
  if (Number.isNaN(capturedAt)) return 'capture time unreadable — reset identity unknown'
  if (endsAt <= capturedAt) return 'deadline passed at capture — reset crossing not reconciled'
  if (now >= endsAt) return 'deadline passed since capture — reset crossing not re-read'
  if (endsAt - capturedAt > DAY_IDENTITY_MAX_MS)
    return 'deadline is more than 25 h after capture — inconsistent with a Daily day identity'
  return null
}
