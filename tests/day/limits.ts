import { resource } from '../../app/shared/resources.ts'
import type { AccountRecord } from '../../simulator/test-game.ts'
import { DUNGEON_ENERGY, DUNGEONS } from './offers.ts'
import type { PlayedAccount } from './played-account.ts'
import type { Settings } from './settings.ts'

/** What refills cost, in gems. */
const REFILL_GEMS = { tag: 40, live: 80, fortress: 150 }

/** What the operator allows an account on one day, and what it took of that. */
interface Limit {
  what: string
  allowed: number
  taken: number
}

function limitsOf(settings: Settings, first: AccountRecord, last: AccountRecord): Limit[] {
  const { dungeons, factionWars, tagArena, liveArena, ironTwins } = settings
  const spent = (type: number) => (last.spent[type] ?? 0) - (first.spent[type] ?? 0)
  const battles = (last.battles[DUNGEONS] ?? 0) - (first.battles[DUNGEONS] ?? 0)
  const gems =
    (tagArena.maxGemRefillsPerReset ?? 0) * REFILL_GEMS.tag +
    liveArena.maxGemRefillsPerReset * REFILL_GEMS.live +
    (ironTwins.purchaseSundayKeys ? REFILL_GEMS.fortress : 0)
  return [
    { what: 'energy in dungeons', allowed: dungeons.dailyEnergyLimit, taken: battles * DUNGEON_ENERGY },
    { what: 'gems', allowed: gems, taken: spent(resource.gem) },
    ...factionWars.crypts.map(({ cryptId, dailyKeyLimit }) => ({
      what: `keys of crypt ${cryptId}`,
      allowed: dailyKeyLimit,
      taken: spent(cryptId),
    })),
  ]
}

/**
 * Whether a dungeon took energy that it was to leave, between two looks at the account. What went elsewhere meanwhile
 * may have come out of the reserve.
 */
export function breaksReserve({ dungeons }: Settings, before: AccountRecord, after: AccountRecord): boolean {
  const battles = (after.battles[DUNGEONS] ?? 0) - (before.battles[DUNGEONS] ?? 0)
  const spent = (after.spent[resource.energy] ?? 0) - (before.spent[resource.energy] ?? 0)
  const elsewhere = spent - battles * DUNGEON_ENERGY
  return battles > 0 && (after.stock[resource.energy] ?? 0) + elsewhere < dungeons.energyReserve
}

export function brokenLimits({ player, settings, days }: PlayedAccount): string[] {
  return days
    .flatMap(({ first, last }) => limitsOf(settings, first, last))
    .filter(({ allowed, taken }) => taken > allowed)
    .map(({ what, allowed, taken }) => `${player.name}: ${taken} ${what}, where ${allowed} are allowed`)
}
