import defaults from '../../classic-arena-defaults.json' with { type: 'json' }
import { boolean, type Infer, integerIn, list, oneOf, optional, record } from '../shape.ts'
import { championTypeIds, inboxRefillsPerDay, opponentPower, questTeamPreset } from './arena.ts'

export const classicArenaPolicy = record({
  /** Stronger opponents are not fought. */
  maxOpponentTeamPower: opponentPower,
  /** Nor are those with a champion of these families. */
  avoidChampionIds: championTypeIds,
  /** After a loss, leaves that opponent alone for some hours. */
  skipAfterLoss: boolean,
  opponentSkipHours: oneOf(12, 24, 48, 72),
  /** Battles of one run; 0 fights until the tokens are spent. */
  battleLimit: integerIn(0, 100),
  /** Takes refills that the inbox would lose within 24 hours. */
  useExpiringInboxRefills: boolean,
  additionalInboxRefillsPerDay: inboxRefillsPerDay,
  /** From which to choose for an open quest. */
  advancedPresetIds: optional(list(questTeamPreset, { max: 15, distinct: true })),
})

export type ClassicArenaPolicy = Infer<typeof classicArenaPolicy>

/** Where an editor starts for an account that never saved; the routine does not fight for such an account. */
export const classicArenaDefaults = defaults as ClassicArenaPolicy

/** One battle, as the engine wrote it down. */
export interface ClassicArenaHistoryRow {
  battleId: string
  accountId: number
  opponentId: number
  /** "pending" until the battle is settled; then a later line takes the row's place. */
  result: 'win' | 'loss' | 'draw' | 'pending' | 'unknown' | 'not-executed'
  startedAt: string
  finishedAt: string | null
  /** The engine fought another opponent than the chosen one, for a quest that asks for power. */
  advancedPowerRedirect?: boolean
  playerName?: string
  clanName?: string
  teamPower?: number
  championIds?: number[]
}
