import type { ActionRun } from '../../shared/action-runs.ts'
import { QUEST_METADATA_ACTIONS } from '../../shared/actions.ts'
import type { QuestRow, SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import type { AccountSample } from './routine-facts.ts'

type Sample = Pick<AccountSample, 'account' | 'quests'>

/** Whether a run has spent anything of the account's, or brought one of its quests on. */
export function madeHeadway(before: Sample, after: Sample, run?: Readonly<ActionRun>): boolean {
  // What was spent beside a run that did nothing went into battles that the game fights by itself.
  if (run?.status === 'not-executed' || run?.operationVerdict === 'not-executed') return false
  // Work for a quest is in vain when only its price was paid.
  const own = run && QUEST_METADATA_ACTIONS.has(run.action) ? run.targetKey : null
  if (!own && hasSpent(before.account, after.account)) return true
  const quests = new Map(before.quests?.map(quest => [quest.QuestId, stageOf(quest)]))
  const isMeant = ({ QuestId }: QuestRow) => !own || own === `quest:${QuestId}`
  const hasGotOn = (quest: QuestRow) => stageOf(quest) > (quests.get(quest.QuestId) ?? Number.POSITIVE_INFINITY)
  return after.quests?.some(quest => isMeant(quest) && hasGotOn(quest)) === true
}

function hasSpent(before: SnapshotAccount, after: SnapshotAccount): boolean {
  const stocks = stocksOf(before)
  return [...stocksOf(after)].some(([name, amount]) => {
    const earlier = stocks.get(name)
    return amount !== null && earlier != null && amount < earlier
  })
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
