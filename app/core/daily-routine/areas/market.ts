import type { ActionRun } from '../../../shared/action-runs.ts'
import { showsView } from '../../../shared/snapshot/reading.ts'
import { instantOf } from '../../../shared/time.ts'
import { SHOP } from '../area-screens.ts'
import type { RoutineFacts } from '../routine-facts.ts'
import { GOES_ON, type RoutineRow, readyTask, withheld } from '../routine-tasks.ts'

/** The quest of the day to buy in the Market, and a look at each new stock on days without one. */
export function evaluateMarket(quest: RoutineRow | null, facts: RoutineFacts): RoutineRow[] {
  const cause = marketWait(facts)
  if (quest?.state === 'ready') return [cause === null ? quest : withheld(quest, cause, GOES_ON)]
  const stockCheck = readyTask('market-shards', {
    progress: 'Buy Mystery and Ancient Shards from current Market stock',
    marketStockCheck: true,
  })
  return [quest, cause === null ? stockCheck : null].filter(row => row !== null)
}

function marketWait({ account, state, atBastion, now, runs }: RoutineFacts): string | null {
  const { Revision, NextRefreshUtc } = account.MarketStock ?? {}
  const refreshesAt = instantOf(NextRefreshUtc)
  if (Number.isNaN(refreshesAt)) return 'Market refresh timer is unreadable'
  const isSettled = runs.all.some(run => settledStock(run) === Revision)
  if (now < refreshesAt && isSettled) return `Market stock checked. Next refresh at ${NextRefreshUtc}`
  return atBastion || showsView(state, SHOP) ? null : 'Market shard buying waits for Bastion'
}

/** Which stock the run has bought from, unless something was left for later. */
function settledStock({ action, status, outcome }: ActionRun): string | null {
  const hasBought = action === 'market-shards' && status === 'succeeded' && outcome?.action === action
  if (!hasBought || !('result' in outcome) || !('revision' in outcome.result)) return null
  return outcome.result.state === 'settled' ? outcome.result.revision : null
}
