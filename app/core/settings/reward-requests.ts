import type { AnnouncePolicySaved, ArenaMode, PlainHandlers } from '../../shared/requests.ts'
import type { AccountRewardSettingsStore } from './reward-settings-store.ts'
import type { SettingsStores } from './stores.ts'

export interface RewardRequestServices {
  announce: AnnouncePolicySaved
  /** Rewards that were just switched on need not wait for the next round. */
  scheduleQuestRewardsCheck: () => void
  schedulePlaytimeRewardsCheck: () => void
}

/** The window's requests about rewards that are picked up by themselves. */
export function rewardRequests(
  { shopRewards, gemMine, classicArenaWeekly, tagArenaWeekly, questRewards, playtimeRewards }: SettingsStores,
  { announce, scheduleQuestRewardsCheck, schedulePlaytimeRewardsCheck }: RewardRequestServices,
) {
  const weeklyStore = (mode: ArenaMode): AccountRewardSettingsStore => {
    if (mode !== 'classic' && mode !== 'tag') throw new Error('Invalid weekly Arena reward source.')
    return mode === 'classic' ? classicArenaWeekly : tagArenaWeekly
  }
  return {
    getRewardCollectionSettings: id => shopRewards.settings(id),
    saveRewardCollectionSettings: (id, value) => shopRewards.save(id, value),

    getGemMineSettings: id => gemMine.settings(id),
    saveGemMineSettings: (id, value) => gemMine.save(id, value),

    getArenaWeeklySettings: (id, mode) => weeklyStore(mode).settings(id),
    saveArenaWeeklySettings(id, mode, value) {
      const saved = weeklyStore(mode).save(id, value)
      announce(id, `${mode}-arena-weekly`, saved)
      return saved
    },

    getQuestRewardsSettings: id => questRewards.settings(id),
    saveQuestRewardsSettings(id, value) {
      const saved = questRewards.save(id, value)
      scheduleQuestRewardsCheck()
      return saved
    },

    getPlaytimeRewardsSettings: () => ({ collectRewards: playtimeRewards.collectRewards() }),
    savePlaytimeRewardsSettings(value) {
      const saved = playtimeRewards.save(value)
      schedulePlaytimeRewardsCheck()
      return saved
    },
  } satisfies PlainHandlers
}
