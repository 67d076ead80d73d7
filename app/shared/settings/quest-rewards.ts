import { boolean, type Infer, record } from '../shape.ts'

/** In which sections of the quest log finished quests are claimed by themselves. */
export const questRewardSections = record({ daily: boolean, weekly: boolean, monthly: boolean, advanced: boolean })

export type QuestRewardSections = Infer<typeof questRewardSections>

export const SECTION_KEYS = Object.keys(questRewardSections.members) as (keyof QuestRewardSections)[]

export const questRewardDefaults: QuestRewardSections = { daily: false, weekly: false, monthly: false, advanced: false }
