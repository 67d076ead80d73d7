import type { ActionName } from './actions.ts'
import type { AccountIdentity } from './observation.ts'
import type { ClassicArenaPolicy } from './settings/classic-arena.ts'
import type { GlyphPolicy } from './settings/daily-policy.ts'
import type { QuestRewardSections } from './settings/quest-rewards.ts'
import type { TagArenaPolicy } from './settings/tag-arena.ts'

/** The one shape in which every part asks for a change in a game. Which members an action takes is checked strictly. */
export interface ActionRequest extends AccountIdentity {
  action: ActionName
  /** The unit of work, by which holds and cooldowns know it. */
  targetKey?: string
  /** The stage, difficulty or chamber; 0 is the lowest difficulty. */
  targetStageId?: number
  questId?: number
  allowEnergyReward?: boolean
  allowRefillReward?: boolean
  arenaPolicy?: ClassicArenaPolicy
  tagArenaPolicy?: TagArenaPolicy
  /** Classic Arena opponents that are left alone. */
  excludedOpponentIds?: number[]
  targetOpponentId?: number
  /** All four when absent. */
  sections?: (keyof QuestRewardSections)[]
  liveArenaAction?: { step: string }
  /** An upgrade for the Advanced accessory quest. */
  accessoryUpgrade?: true
  glyphPolicy?: GlyphPolicy
}
