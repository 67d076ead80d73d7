import type { QuestObjective, QuestRow } from '../../shared/snapshot/quests.ts'
import questTexts from './quest-texts.json' with { type: 'json' }

/** The game's descriptions by quest prototype id; some hold places for a count. */
export const QUEST_TEXTS: Record<string, string> = questTexts

/** Null without a description or a count. A second figure, such as a rank, is never known and reads "?". */
export function questDescription(prototypeId: number, count: number | null | undefined): string | null {
  const template = QUEST_TEXTS[prototypeId]
  if (template === undefined || !Number.isFinite(count) || Number(count) < 0) return null
  return template
    .replace(/\[\[i:\{0\} @([^@]+)@([^@]+?)\]\]/g, (_, one, more) => `${count} ${count === 1 ? one : more}`)
    .replaceAll('{0}', String(count))
    .replaceAll('{1}', '?')
}

const STATE_LABELS: Record<number, string> = { 0: 'undefined', 10: 'new', 20: 'in progress', 30: 'completed' }
const OBJECTIVE_STATE_LABELS: Record<number, string> = { 0: 'in progress', 9: 'completed' }
const CATEGORY_LABELS: Record<number, string> = { 3: 'periodic', 15: 'battle pass', 16: 'advanced daily' }
const PERIODIC_GROUP_LABELS: Record<number, string> = { 1: 'daily', 2: 'weekly', 3: 'monthly' }
const ADVANCED_TYPE_LABELS: Record<number, string> = {
  1: 'milestone',
  2: 'static',
  3: 'clan boss',
  4: 'faction wars',
  5: 'arena',
  6: 'development',
  7: 'forge',
  8: 'custom',
  9: 'refreshable',
}

export function questStateLabel(stateId: number): string {
  return STATE_LABELS[stateId] ?? `state ${stateId}`
}

export function objectiveCompletionLabel(completionStateId: number): string {
  return OBJECTIVE_STATE_LABELS[completionStateId] ?? String(completionStateId)
}

/** Such as "periodic · daily" or "advanced daily · arena". */
export function describeQuestCategory(quest: QuestRow): string {
  const { CategoryId, PeriodicQuestGroupId: group, AdvancedDailyTypeId: type } = quest
  if (CategoryId === null) return 'unknown'
  const category = CATEGORY_LABELS[CategoryId] ?? `category ${CategoryId}`
  if (CategoryId === 3 && group === null) return `${category} (group unread)`
  if (CategoryId === 3 && group !== null) return `${category} · ${PERIODIC_GROUP_LABELS[group] ?? `group ${group}`}`
  if (CategoryId === 16 && type !== null) return `${category} · ${ADVANCED_TYPE_LABELS[type] ?? `type ${type}`}`
  return category
}

/** The raw facts of an objective; those that were not read are left out. */
export function describeQuestObjective(objective: QuestObjective): string {
  const { Class, Interpreted, CountCollected, CountRequired, CurrentPoints, NeedCollectPoints } = objective
  if (!Interpreted) return `${Class} (uninterpreted — no admitted offsets)`
  const counts = CountCollected !== null || CountRequired !== null
  const periodic = objective.PeriodicPrototypeId
  const facts = [
    counts && `${CountCollected ?? '?'}/${CountRequired ?? '?'}`,
    periodic !== null && `periodic ${periodic}: ${CurrentPoints ?? '?'}/${NeedCollectPoints ?? '?'} points`,
    fact('code', objective.Code),
    fact('area', objective.AreaTypeId),
    fact('region', objective.RegionTypeId),
    fact('stage', objective.StageOrFloorNumber),
    fact('difficulty', objective.DifficultyId),
    fact('resource', objective.ResourceTypeId),
    fact('resource kind', objective.ResourceKindId),
    objective.OnlyVictory === true && 'victories only',
  ].filter(Boolean)
  return facts.length > 0 ? `${Class}: ${facts.join(', ')}` : `${Class} (no mapped fields)`
}

function fact(name: string, value: number | null): string | false {
  return value !== null && `${name} ${value}`
}
