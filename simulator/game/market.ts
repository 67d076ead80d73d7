import { ticksAt } from '../../app/shared/tick-counts.ts'
import { HOUR_MS } from '../../app/shared/time.ts'
import { Chance } from './chance.ts'

/** The Market offers the same to every account and changes it every hour. */
export function marketStock(now: number) {
  const since = now - (now % HOUR_MS)
  const chance = new Chance(since / HOUR_MS)
  return {
    /** Names the stock by its beginning. */
    revision: String(ticksAt(since)),
    refreshesAt: since + HOUR_MS,
    mystery: chance.between(1, 3),
    ancient: chance.happens(0.2) ? 1 : 0,
  }
}

/** What a shard costs, in silver. */
export const SHARD_PRICES = { mystery: 50_000, ancient: 200_000 }
