import { advancedQuestArea, isSupportedAdvancedQuest } from '../../shared/quests/advanced-quests.ts'
import { isQuestComplete } from '../../shared/quests/quest-completion.ts'
import { resource } from '../../shared/resources.ts'
import type { QuestObjective, QuestRow } from '../../shared/snapshot/quests.ts'
import { QUEST_TEXTS } from './quest-words.ts'

const UNLOCK_MASTERY = 5_366_000
const USE_ABYSS_KEY = 5_369_006

interface QuestClassification {
  name: string
  /** The area that serves the quest, if one does. */
  area: string | null
  supported: boolean
}

interface QuestDisplayStatus extends QuestClassification {
  status: string
  complete: boolean
}

/** Whether each area is switched on; null or absent while unknown. */
type AreaSwitches = Partial<Record<string, boolean | null>>

/** What the overview says about one Advanced quest. The collective switch stands for the area "Daily quests". */
export function questRowStatus(
  quest: QuestRow,
  areas: AreaSwitches | null,
  dailyQuestsEnabled: boolean | null,
): QuestDisplayStatus {
  const classification = questDisplayName(quest)
  if (isQuestComplete(quest)) {
    const rewards = quest.PrizeGiven ? 'collected' : 'not collected'
    return { ...classification, status: `Complete - rewards ${rewards}`, complete: true }
  }
  const { area } = classification
  const enabled = area === 'Daily quests' ? dailyQuestsEnabled : (areas?.[area ?? ''] ?? null)
  return { ...classification, status: openStatus(quest, classification, enabled), complete: false }
}

function openStatus(quest: QuestRow, { area, supported }: QuestClassification, enabled: boolean | null): string {
  if (quest.PrototypeId === UNLOCK_MASTERY) return 'Manual'
  const unavailable =
    quest.PrototypeId === USE_ABYSS_KEY ? 'Abyss Devourer automation unavailable' : 'Feature unavailable in bot'
  const off = enabled === false && `${area} off${supported ? '' : ` - ${unavailable}`}`
  const unknown = enabled === null && area !== null
  const progress = progressOf(quest)
  if (progress) {
    const note = off || (supported ? unknown && 'settings unavailable' : unavailable)
    return note ? `${progress} - ${note}` : progress
  }
  const base = supported ? 'In progress' : unavailable
  return off || (unknown ? `Settings unavailable - ${base}` : base)
}

/** Such as "2/5"; null when the quest has several objectives, or none that was read. */
function progressOf({ Objectives }: QuestRow): string | null {
  const [objective, ...others] = Objectives
  if (!objective || others.length > 0) return null
  const { CurrentPoints, NeedCollectPoints, CountCollected, CountRequired } = objective
  if (CurrentPoints !== null && NeedCollectPoints !== null) return `${CurrentPoints}/${NeedCollectPoints}`
  return CountCollected !== null && CountRequired !== null ? `${CountCollected}/${CountRequired}` : null
}

function questDisplayName(quest: QuestRow): QuestClassification {
  const classification = classifyQuest(quest)
  return { ...classification, name: QUEST_TEXTS[quest.PrototypeId] ?? classification.name }
}

/** What the objectives alone tell about a quest, for quests that no table knows. */
function classifyQuest(quest: QuestRow): QuestClassification {
  const isAdvanced = quest.CategoryId === 16
  return {
    name: nameByObjectives(quest),
    area: (isAdvanced && advancedQuestArea(quest.PrototypeId)) || commonArea(quest.Objectives),
    supported: isAdvanced && isSupportedAdvancedQuest(quest),
  }
}

function nameByObjectives({ Objectives, PrototypeId }: QuestRow): string {
  const interpreted = Objectives.filter(objective => objective.Interpreted)
  if (interpreted.some(objective => objective.Class === 'QuestCompletionByForge')) return 'Craft artifacts in the Forge'
  const only = interpreted.length === 1 ? interpreted[0] : undefined
  return (only && guess(only)?.name) ?? `Unknown quest (${PrototypeId})`
}

/** The area that every objective points to. */
function commonArea(objectives: QuestObjective[]): string | null {
  const areas = new Set(objectives.map(objective => (objective.Interpreted && guess(objective)?.area) || null))
  const [area = null] = areas
  return areas.size === 1 ? area : null
}

function guess({ AreaTypeId, ResourceTypeId, Class }: QuestObjective): { area: string; name: string } | null {
  if (ResourceTypeId === resource.demonLordKey) return { area: 'Demon Lord', name: 'Use Demon Lord keys' }
  if (AreaTypeId === 4) return { area: 'Demon Lord', name: 'Fight the Demon Lord' }
  if (AreaTypeId === 5) {
    const name = Class === 'QuestCompletionByLoot' ? 'Collect Faction Wars rewards' : 'Fight in Faction Wars'
    return { area: 'Faction Wars', name }
  }
  if (ResourceTypeId === resource.doomTowerSilverKey) return { area: 'Doom Tower', name: 'Use Doom Tower silver keys' }
  if (ResourceTypeId === resource.tagToken) return { area: 'Tag Team Arena', name: 'Use Tag Team Arena tokens' }
  if (AreaTypeId === 2) return { area: 'Dungeons & keeps', name: 'Fight in dungeons' }
  return null
}
