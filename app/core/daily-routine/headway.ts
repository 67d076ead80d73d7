import type { ActionRun } from '../../shared/action-runs.ts'
import type { QuestRow, SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import type { AccountSample } from './routine-facts.ts'

type Sample = Pick<AccountSample, 'account' | 'quests'>

/** Whether a run has spent anything of the account's, or brought one of its quests on. */
export function madeHeadway(before: Sample, after: Sample, run?: Readonly<ActionRun>): boolean {
  // What was spent beside a run that did nothing went into battles that the game fights by itself.
  if (run?.status === 'not-executed' || run?.operationVerdict === 'not-executed') return false
  const stocks = stocksOf(before.account)
  for (const [name, amount] of stocksOf(after.account)) {
    const earlier = stocks.get(name)
    if (amount !== null && earlier != null && amount < earlier) return true
  }
  const quests = new Map(before.quests?.map(quest => [quest.QuestId, stageOf(quest)]))
  return after.quests?.some(quest => stageOf(quest) > (quests.get(quest.QuestId) ?? Number.POSITIVE_INFINITY)) === true
}

function stocksOf(account: SnapshotAccount): Map<string | number, number | null> {
  const { Energy, Silver, Gems, ClassicTokens, TagTokens, LiveTokens, ResourceBalances } = account
  return new Map<string | number, number | null>([
    ...Object.entries({ Energy, Silver, Gems, ClassicTokens, TagTokens, LiveTokens }),
    ...ResourceBalances.map(({ ResourceTypeId, Amount }) => [ResourceTypeId, Amount] as const),
  ])
}

/** Grows with everything that the game counts towards the quest. */
function stageOf({ StateId, PrizeGiven, Objectives }: QuestRow): number {
  const counted = Objectives.map(({ CountCollected, CurrentPoints }) => (CountCollected ?? 0) + (CurrentPoints ?? 0))
  return counted.reduce((sum, count) => sum + count, StateId + Number(PrizeGiven))
}
