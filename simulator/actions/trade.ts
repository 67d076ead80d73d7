import type { ActionResults } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { countDeed, daily, doing, spend } from '../game/deeds.ts'
import { marketStock, SHARD_PRICES } from '../game/market.ts'
import type { Run } from './run.ts'

const MARKET_PURCHASE = 110200

/** Buys the shards of the current Market stock, as far as the silver goes. */
export async function buyShards(run: Run): Promise<ActionResults['market-shards']> {
  const { account } = run
  const { revision, ...offer } = marketStock(run.now)
  const result = { state: 'settled' as const, revision, mystery: 0, ancient: 0, silver: 0 }
  if (account.marketSold.revision !== revision) account.marketSold = { revision, mystery: 0, ancient: 0 }
  const sold = account.marketSold
  if (account.marketBought !== revision)
    for (const kind of ['mystery', 'ancient'] as const)
      while (sold[kind] < offer[kind]) {
        await run.pass()
        if (!spend(account, resource.silver, SHARD_PRICES[kind], run.now)) break
        sold[kind]++
        account.shards[kind]++
        result[kind]++
        result.silver += SHARD_PRICES[kind]
        countDeed(account, daily(MARKET_PURCHASE), 1, run.now)
      }
  account.marketBought = revision
  return result
}

const SALE_QUEST = 25
const PRICE = 4_500

/** Sells new gear below five stars. */
export async function sellNewGear(run: Run): Promise<ActionResults['post-fight-gear-sell']> {
  const { account } = run
  const gear = account.newGear.splice(0)
  await run.pass()
  const items = gear.map(({ id, rank, rarity, slot }) => ({
    id,
    location: 'storage',
    rankId: rank,
    rarity,
    slot,
    primary: null,
    secondaries: [],
    sellPrice: PRICE,
    sold: rank < 5,
    reason: rank < 5 ? 'below five stars' : 'five stars or more',
  }))
  const sold = items.filter(item => item.sold).length
  const silverEarned = sold * PRICE
  account.stock.gain(resource.silver, silverEarned, run.now)
  countDeed(account, doing(SALE_QUEST), sold, run.now)
  const state = items.length === 0 ? 'no-gear' : sold > 0 ? 'sold' : 'kept-all'
  const counts = { state, examined: items.length, sold, kept: items.length - sold, silverEarned }
  run.summary('post-fight-gear', { ...counts, items })
  const silverBalance = account.stock.amount(resource.silver)
  run.print(
    `post-fight-gear: state=${state} examined=${counts.examined} sold=${sold} kept=${counts.kept} ` +
      `silverEarned=${silverEarned} silver=${silverBalance}`,
  )
  return { ...counts, silverBalance }
}
