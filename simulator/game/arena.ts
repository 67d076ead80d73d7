import type { ArenaOpponent } from '../../app/shared/snapshot/snapshot.ts'
import { MINUTE_MS } from '../../app/shared/time.ts'
import { anyFamily } from './champions.ts'
import type { Chance } from './chance.ts'

export interface ArenaPage {
  opponents: ArenaOpponent[]
  /** When the player last asked for new ones. */
  refreshedAt: number
}

/** Asking is free again after this time. */
export const FREE_REFRESH_EVERY = 15 * MINUTE_MS

/** The ten opponents of one arena page; a tag team brings three teams. */
export function createOpponents(chance: Chance, teams: 1 | 3): ArenaOpponent[] {
  return Array.from({ length: 10 }, (_, index) => {
    const id = chance.between(1_000_000, 9_999_999)
    const power = 1000 * chance.between(40, 420)
    return {
      Index: index,
      Id: id,
      Name: `Player ${id}`,
      TeamPower: power,
      Points: chance.between(2000, 3200),
      HeroTypeIds: Array.from({ length: 4 * teams }, () => anyFamily(chance) + 6),
      Clan: chance.happens(0.8) ? `Clan ${chance.between(1, 900)}` : null,
      PowerShown: `${power / 1000}K`,
      TeamsPower: power * teams,
      Status: 0,
    }
  })
}
