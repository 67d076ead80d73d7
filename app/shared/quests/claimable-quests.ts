import type { QuestRewardSections } from '../settings/quest-rewards.ts'
import { INT32_MAX } from '../shape.ts'
import type { QuestRow } from '../snapshot/quests.ts'
import type { SnapshotState } from '../snapshot/snapshot.ts'
import { isQuestComplete } from './quest-completion.ts'

type Section = keyof QuestRewardSections

type ClaimableQuests = Record<Section, number[]>

/** The quests whose rewards wait, by section; null when the quest list cannot be trusted. */
export function claimableQuestIdsFromState({
  Quests,
  QuestsError,
}: Pick<SnapshotState, 'Quests' | 'QuestsError'>): ClaimableQuests | null {
  if (QuestsError !== null || !Quests || Quests.TotalCount !== Quests.Quests.length) return null
  const claimable: ClaimableQuests = { daily: [], weekly: [], monthly: [], advanced: [] }
  const seen = new Set<number>()
  for (const quest of Quests.Quests) {
    const section = sectionOf(quest)
    if (!section || quest.PrizeGiven || !isQuestComplete(quest)) continue
    const { QuestId } = quest
    if (QuestId < 1 || QuestId > INT32_MAX || seen.has(QuestId)) return null
    seen.add(QuestId)
    claimable[section].push(QuestId)
  }
  return claimable
}

function sectionOf({ CategoryId, PeriodicQuestGroupId }: QuestRow): Section | null {
  if (CategoryId === 16) return 'advanced'
  if (CategoryId !== 3) return null
  return ([null, 'daily', 'weekly', 'monthly'] as const)[PeriodicQuestGroupId ?? 0] ?? null
}
