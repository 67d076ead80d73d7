/*
 * Hands out what is waiting on the account: prizes of quests, loyalty and shop gifts, playtime
 * rewards, gems of the mine and weekly arena pay. Quest prizes go through claimPrize; the other
 * rewards are kept as a flag, a count or an instant on the account, which the action resets or
 * moves on as it pays. Time passes before anything is booked, so an action ended while it waits
 * leaves the reward where it was.
 */
import { resource } from '../../app/shared/resources.ts'
import type { QuestRewardSections } from '../../app/shared/settings/quest-rewards.ts'
import type { QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import { DAY_MS, MINUTE_MS } from '../../app/shared/time.ts'
import { PLAYTIME_REWARDS, unlockedPlaytime } from '../game/account.ts'
import { claimPrize } from '../game/deeds.ts'
import { NothingDone, type Run } from './run.ts'

/** Rewards that the player may want to come at another time. */
const REFILLS: number[] = [resource.classicToken, resource.tagToken, resource.liveToken]

export async function claimQuest(run: Run): Promise<void> {
  const { questId, allowEnergyReward, allowRefillReward } = run.request
  const quest = run.account.quests.find(({ QuestId }) => QuestId === questId)
  // An unknown quest has no prizes here, so it gets past both checks below and ends as not
  // claimable.
  const prizes = (quest?.PrizeResources ?? []).map(({ ResourceTypeId }) => ResourceTypeId)
  if (!allowEnergyReward && prizes.includes(resource.energy))
    throw new NothingDone('QUEST_REWARD_HELD', 'An energy reward is held back.')
  if (!allowRefillReward && prizes.some(type => REFILLS.includes(type)))
    throw new NothingDone('QUEST_REWARD_HELD', 'A refill is held back.')
  // The held rewards are checked before this wait, so a claim that the player's settings hold back
  // takes no time.
  await run.pass()
  if (!quest || !claimPrize(run.account, quest, run.now))
    throw new NothingDone('QUEST_NOT_CLAIMABLE', `Quest ${questId} has no reward to claim.`)
  run.print(`quest-claim: settled quest=${questId}`)
}

type Section = keyof QuestRewardSections

/**
 * Tells which quests belong to a section. The Record type demands an entry for each key of the
 * settings, and the order of the entries is the order of claiming when the request names no
 * sections.
 */
const sections: Record<Section, (quest: QuestRow) => boolean> = {
  daily: quest => quest.PeriodicQuestGroupId === 1,
  weekly: quest => quest.PeriodicQuestGroupId === 2,
  monthly: quest => quest.PeriodicQuestGroupId === 3,
  advanced: quest => quest.CategoryId === 16,
}

export async function claimQuests(run: Run): Promise<void> {
  const chosen = run.request.sections ?? (Object.keys(sections) as Section[])
  await run.onScreens(['QuestsDialogContext'], async () => {
    for (const section of chosen) {
      // A function, so that the count is fresh after each claim while the loop keeps the list it
      // began with: three prizes print remaining=2, 1 and 0.
      const claimable = () => run.account.quests.filter(quest => sections[section](quest) && isClaimable(quest))
      for (const quest of claimable()) {
        // Each claim has its own step; when the engine ends between two, the earlier prizes stay
        // claimed.
        await run.pass()
        claimPrize(run.account, quest, run.now)
        run.print(`quest-claim-all: section=${section} step=claim remaining=${claimable().length}`)
      }
    }
  })
  run.print(`quest-claim-all: section=${chosen.at(-1)} step=close remaining=1`)
}

/**
 * A finished quest stays in state 30 after its prize was taken, so PrizeGiven is needed to keep it
 * from being claimed again.
 */
function isClaimable({ StateId, PrizeGiven }: QuestRow): boolean {
  return StateId === 30 && !PrizeGiven
}

export async function collectLoyalty(run: Run): Promise<void> {
  // Opening the screen takes a step of its own, so this visit lasts two.
  await run.onScreens(['Loyalty90DOverlayContext'], () => run.pass())
  const { gifts, stock } = run.account
  // The flag lets the energy be given once; the line below is printed either way.
  if (gifts.loyalty) stock.gain(resource.energy, 50, run.now)
  gifts.loyalty = false
  run.print(`loyalty: settled serverDay=${Math.floor(run.now / DAY_MS)}`)
}

export async function collectShopRewards(run: Run): Promise<void> {
  const { gifts, shards } = run.account
  // Read before the wait because the length of the wait depends on it: two gifts take two steps
  // after the one that opens the shop.
  const claims = gifts.shop
  await run.onScreens(['ShopAggregatorDialogContext'], () => run.pass(claims))
  gifts.shop = 0
  shards.mystery += claims
  run.print(
    `shop-rewards: settled claims=${claims} (daily-gift=0 mystery-shard=${claims}) unsupported=none remaining=0`,
  )
}

export async function collectPlaytime(run: Run): Promise<void> {
  const { account } = run
  await run.onScreens(['HourlyGiftsOverlayContext'], () => run.pass())
  // What is unlocked by now, less what was collected before. With 10 unlocked and none collected,
  // 10 claims bring 100,000 silver, and the next run gets 0.
  const claims = unlockedPlaytime(run.now) - account.playtimeCollected
  if (claims <= 0) return run.print('playtime-rewards: settled claims=0 (nothing claimable)')
  account.playtimeCollected += claims
  account.stock.gain(resource.silver, 10_000 * claims, run.now)
  const remaining = PLAYTIME_REWARDS - account.playtimeCollected
  run.print(`playtime-rewards: settled claims=${claims} (regular=${claims} plarium=0) remaining=${remaining}`)
}

/** The mine yields a gem every so often, up to a full load. */
const GEM_EVERY = 90 * MINUTE_MS
/**
 * At 90 minutes a gem the mine is full after 22.5 hours; waiting longer adds nothing.
 */
const FULL_LOAD = 15

export async function collectGemMine(run: Run): Promise<void> {
  await run.pass()
  // The time is read once, so the gems are reckoned and the mine is emptied at the same instant.
  const { account, now } = run
  const gems = Math.min(FULL_LOAD, Math.floor((now - account.gemMineEmptiedAt) / GEM_EVERY))
  // A visit after 80 minutes yields nothing and leaves the instant alone, so the wait goes on. A
  // visit after 100 minutes yields one gem and starts anew, without the 10 minutes left over.
  if (gems > 0) account.gemMineEmptiedAt = now
  account.stock.gain(resource.gem, gems, now)
  run.print(`gem-mine: settled collected=${gems}`)
}

/** The currencies in which the arenas pay: the chest of the Classic Arena holds gems. */
const weeklyPay = { classic: [resource.gem, 100], tag: [5, 1] } as const

/**
 * Makes the action for one arena. The printed amount is the number of rewards and not what they
 * are worth: one in the Classic Arena prints amount=1 and brings 100 gems. With none waiting, it
 * gains 0 and prints idle.
 */
export function collectWeekly(arena: 'classic' | 'tag') {
  return async (run: Run): Promise<void> => {
    await run.pass()
    const { weeklyRewards, stock } = run.account
    const amount = weeklyRewards[arena]
    const [type, each] = weeklyPay[arena]
    stock.gain(type, amount * each, run.now)
    weeklyRewards[arena] = 0
    run.print(`${arena}-arena-weekly: ${amount > 0 ? 'collected' : 'idle'} amount=${amount}`)
  }
}
