import { HERO_MARKER_CODES } from '../champions.ts'
import { boolean, INT32_MAX, type Infer, integerIn, list, matching, oneOf, record, string, textOf } from '../shape.ts'
import { championTypeIds, gemRefillsPerReset, inboxRefillsPerDay } from './arena.ts'

/** Champions that the account owns, each by its own id. */
const ownedChampionIds = list(integerIn(1, INT32_MAX), { max: 256, distinct: true })

/** A named group of owned champions. */
export const liveArenaRole = record({
  id: matching(/^[a-z0-9][a-z0-9_-]{0,47}$/),
  name: textOf(1, 32),
  /** No champion belongs to two roles. */
  championIds: ownedChampionIds,
})

export type LiveArenaRole = Infer<typeof liveArenaRole>

/** Every policy has these roles; the player may add more. */
export const BUILTIN_ROLES: readonly LiveArenaRole[] = [
  { id: 'damage', name: 'Damage', championIds: [] },
  { id: 'support', name: 'Support', championIds: [] },
  { id: 'utility', name: 'Utility', championIds: [] },
]

export const MAX_ROLES = 15
const DRAFT_PICKS = 5

export const liveArenaPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** Champions with these marks may be picked. */
  selectedTags: list(oneOf<number>(...HERO_MARKER_CODES), { distinct: true }),
  /** In the order in which they are tried. */
  roles: list(liveArenaRole, { min: BUILTIN_ROLES.length, max: MAX_ROLES }),
  /** The id of the role that each pick of the draft asks for. */
  slotRoles: list(string, { min: DRAFT_PICKS, max: DRAFT_PICKS }),
  /** Families of the opponent's champions, most feared first. */
  banPriority: championTypeIds,
  /** Takes the pick with the best speed aura as leader. */
  autoSpeedAura: boolean,
  /** Owned champions, best leader first. */
  leaderPriority: ownedChampionIds,
  /** The editor has filled the leaders in from the champions that may be picked. */
  leaderInitialized: boolean,
  /** Takes refills that the inbox would lose within 24 hours. */
  useExpiringInboxRefills: boolean,
  additionalInboxRefillsPerDay: inboxRefillsPerDay,
  maxGemRefillsPerReset: gemRefillsPerReset,
})

export type LiveArenaPolicy = Infer<typeof liveArenaPolicy>

export const liveArenaDefaults: LiveArenaPolicy = {
  enabled: false,
  selectedTags: [],
  roles: [...BUILTIN_ROLES],
  slotRoles: ['support', 'utility', 'damage', 'damage', 'support'],
  banPriority: [],
  autoSpeedAura: true,
  leaderPriority: [],
  leaderInitialized: false,
  useExpiringInboxRefills: true,
  additionalInboxRefillsPerDay: 0,
  maxGemRefillsPerReset: 0,
}
