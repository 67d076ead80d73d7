import type { ActionResults } from '../../app/shared/actions.ts'
import type { QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import type { Account } from '../game/account.ts'
import { createChampion } from '../game/champions.ts'
import { advanceQuest } from '../game/quests.ts'
import { NothingDone, type Run } from './run.ts'

const SUMMON_QUEST = 110000
const COLLECTION = 2000
const RESERVE = 500

/** Opens Mystery Shards until the day's quest is done. */
export async function summonChampions(run: Run): Promise<ActionResults['summon-champions']> {
  const { account } = run
  const quest = periodicQuest(account, SUMMON_QUEST)
  while (quest.StateId === 20) {
    if (account.shards.mystery < 1) throw new NothingDone('SUMMON_NO_SHARDS', 'There are no Mystery Shards to open.')
    await run.pass()
    account.shards.mystery--
    account.champions.push(createChampion(account.chance, account.champions.at(-1)?.Id ?? 0))
    advanceQuest(quest, 1, run.now)
  }
  const result = {
    state: 'complete',
    ...progressOf(quest),
    shardCount: account.shards.mystery,
    collectionCount: account.champions.length,
    collectionCapacity: COLLECTION,
    reserveCount: 0,
    reserveCapacity: RESERVE,
    summonToReserve: false,
  }
  run.print(
    `summon: state=complete quest=${result.questId} progress=${result.countCollected}/${result.countRequired} ` +
      `shards=${result.shardCount} collection=${result.collectionCount}/${COLLECTION} reserve=0/${RESERVE} destination=collection`,
  )
  return result
}

/** The day's quest with this prototype. */
function periodicQuest({ quests }: Account, prototype: number): QuestRow {
  const quest = quests.find(({ PrototypeId }) => PrototypeId === prototype)
  if (!quest) throw new NothingDone('QUEST_ABSENT', `There is no quest ${prototype} today.`)
  return quest
}

function progressOf({ QuestId, Objectives: [objective] }: QuestRow) {
  return {
    questId: QuestId,
    countCollected: objective?.CurrentPoints ?? 0,
    countRequired: objective?.NeedCollectPoints ?? 0,
  }
}
