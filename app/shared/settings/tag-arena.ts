import { boolean, either, type Infer, integerIn, list, optional, record } from '../shape.ts'
import { championTypeIds, gemRefillsPerReset, inboxRefillsPerDay, opponentPower, questTeamPreset } from './arena.ts'

/** An optional rule that is absent leaves the engine to its own ways. */
const rules = {
  /** The three teams of an opponent together; stronger ones are not fought. */
  maxOpponentTeamPower: opponentPower,
  /** Kept as the account has it; no tokens are held back any more. */
  tokenReserve: integerIn(0, 100),
  /** After a lost series, no more of them while the bot runs. */
  stopAfterLoss: boolean,
  /** Opponents with a champion of these families are not fought. */
  avoidChampionIds: optional(championTypeIds),
  /** Takes refills that the inbox would lose within 24 hours. */
  useExpiringInboxRefills: optional(boolean),
  additionalInboxRefillsPerDay: optional(inboxRefillsPerDay),
  maxGemRefillsPerReset: optional(gemRefillsPerReset),
  /** One for each round of a quest, or none. */
  advancedPresetIds: optional(
    either(list(questTeamPreset, { max: 0 }), list(questTeamPreset, { min: 3, max: 3, distinct: true })),
  ),
}

/** What the engine is told. */
export const tagArenaPolicy = record(rules)

export const tagArenaSettings = record({
  ...rules,
  /** The area's switch in the Run order. */
  enabled: boolean,
})

export type TagArenaPolicy = Infer<typeof tagArenaPolicy>
export type TagArenaSettings = Infer<typeof tagArenaSettings>

/** A save sets either the switch, or all of the rules. */
export type TagArenaUpdate = Pick<TagArenaSettings, 'enabled'> | TagArenaPolicy

export const tagArenaDefaults: TagArenaSettings = {
  maxOpponentTeamPower: 1_850_000,
  tokenReserve: 0,
  stopAfterLoss: false,
  useExpiringInboxRefills: true,
  enabled: false,
}

/** The rules without the area's switch. No tokens are held back any more, whatever the account still has stored. */
export function projectPolicy({ enabled, ...rules }: TagArenaSettings): TagArenaPolicy {
  return { ...rules, tokenReserve: 0 }
}

/** One series of three rounds, as the engine wrote it down. */
export interface TagArenaHistoryRow {
  attemptId: string
  accountId: number
  result: string
  opponentId: number
  opponentName?: string
  clanName?: string
  opponentTeamsPower?: number
  teamChampionIds?: number[][]
  startedAt: string
  finishedAt: string | null
}
