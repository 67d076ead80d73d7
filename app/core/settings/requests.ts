import type { ChampionCatalog } from '../../shared/champions.ts'
import type { AnnouncePolicySaved, ArenaMode, PlainHandlers } from '../../shared/requests.ts'
import type { GearSellFileChoice } from '../../shared/settings/gear-sell.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import { enrichRosterWithAuras } from './arena-champion.ts'
import type { CampaignTeams } from './campaign-teams.ts'
import type { PatientRequests } from './patient-requests.ts'
import type { AccountRewardSettingsStore } from './reward-settings-store.ts'
import type { SettingsStores } from './stores.ts'

export interface SettingsRequestServices {
  demo: boolean
  campaignTeams: CampaignTeams
  championCatalog: () => Promise<ChampionCatalog | null>
  chooseFile: Shell['chooseFile']
  announce: AnnouncePolicySaved
  save: PatientRequests['save']
  /** Rewards that were just switched on need not wait for the next round. */
  scheduleQuestRewardsCheck: () => void
  schedulePlaytimeRewardsCheck: () => void
}

const SELL_FILE_DIALOG = {
  title: 'Select RSL-Xtender sell file',
  filter: { name: 'RSL-Xtender sell setup', extensions: ['json'] },
}

/**
 * The window's requests about the settings of accounts. One that could not save is handled again, so nothing that must not
 * happen twice comes before the save, and what it saves is the same each time.
 */
export function settingsRequests(stores: SettingsStores, services: SettingsRequestServices) {
  const { dailyPolicy, runOrder, campaignTeam, classicArena, tagArena, liveArena } = stores
  const { shopRewards, gemMine, questRewards, playtimeRewards, gearSell } = stores
  const { ironTwins, demonLord, doomTower, grimForest, cursedCity, dungeonReplay, forge, factionWars } = stores
  const { demo, campaignTeams, championCatalog, chooseFile, announce, save } = services

  const weeklyStore = (mode: ArenaMode): AccountRewardSettingsStore => {
    if (mode !== 'classic' && mode !== 'tag') throw new Error('Invalid weekly Arena reward source.')
    return mode === 'classic' ? stores.classicArenaWeekly : stores.tagArenaWeekly
  }

  const requests = {
    getDailyPolicy: ({ accountId }) => dailyPolicy.settings(accountId),
    saveDailyPolicy: ({ accountId }, update) => dailyPolicy.update(accountId, update),

    getRunOrder: id => runOrder.settings(id),
    saveRunOrder: (id, plan) => runOrder.save(id, plan),
    /** The window kept plans of both modes; each mode takes only its own. */
    importRunOrder(ofDemo, id, plan) {
      if (typeof ofDemo !== 'boolean') throw new Error('Invalid Run Order mode.')
      if (ofDemo === demo) runOrder.importLegacy(id, plan)
    },

    async getRoster(identity) {
      const [{ roster }, catalog] = await Promise.all([campaignTeams.read(identity), championCatalog()])
      return enrichRosterWithAuras(roster, catalog?.auras)
    },
    getCampaignTeam: ({ accountId }) => campaignTeam.settings(accountId),
    saveCampaignTeam: (identity, slots) => campaignTeams.save(identity, slots),
    clearCampaignTeam: ({ accountId }) => campaignTeam.clear(accountId),

    getClassicArenaSettings: id => classicArena.settings(id),
    saveClassicArenaSettings(id, policy) {
      classicArena.save(id, policy)
      announce(id, 'classic-arena', classicArena.settings(id))
    },
    getClassicArenaHistory: id => classicArena.recentHistory(id),
    getTagArenaSettings: id => tagArena.settings(id),
    saveTagArenaSettings: (id, update) => tagArena.update(id, update),
    getTagArenaHistory: id => tagArena.recentHistory(id),
    getLiveArenaSettings: id => liveArena.settings(id),
    saveLiveArenaSettings: (id, update) => liveArena.update(id, update),

    getIronTwinsSettings: id => ironTwins.settings(id),
    saveIronTwinsSettings: (id, update) => ironTwins.update(id, update),
    getDemonLordPolicy: id => demonLord.settings(id),
    saveDemonLordPolicy: (id, policy) => demonLord.save(id, policy),
    getWeeklyClanBossSettings: id => demonLord.weeklySettings(id),
    saveWeeklyClanBossSettings: (id, settings) => demonLord.saveWeekly(id, settings),
    getDemonLordHold: id => demonLord.readDemonLordHold(id),
    getDemonLordHistory: id => demonLord.readDemonLordHistory(id),
    getDoomTowerPolicy: id => doomTower.settings(id),
    saveDoomTowerPolicy: (id, update) => doomTower.update(id, update),
    getGrimForestPolicy: id => grimForest.settings(id),
    saveGrimForestPolicy: (id, update) => grimForest.update(id, update),
    getCursedCitySettings: id => cursedCity.settings(id),
    saveCursedCitySettings: (id, update) => cursedCity.update(id, update),
    getDungeonReplaySettings: id => dungeonReplay.settings(id),
    saveDungeonReplaySettings: (id, update) => dungeonReplay.update(id, update),
    getForgeSettings: id => forge.settings(id),
    saveForgeSettings: (id, update) => forge.update(id, update),
    getFactionWarsSettings: id => factionWars.settings(id),
    saveFactionWarsSettings: (id, update) => factionWars.update(id, update),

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
      services.scheduleQuestRewardsCheck()
      return saved
    },
    getPlaytimeRewardsSettings: () => ({ collectRewards: playtimeRewards.collectRewards() }),
    savePlaytimeRewardsSettings(value) {
      const saved = playtimeRewards.save(value)
      services.schedulePlaytimeRewardsCheck()
      return saved
    },

    getGearSellSettings: id => gearSell.settings(id),
    saveGearSellSettings: (id, value) => gearSell.saveEnabled(id, value),
    reloadGearSellFile(id) {
      const now = Date.now()
      return save(() => gearSell.reloadFile(id, now))
    },
    clearGearSellFile: id => gearSell.clearFile(id),
    getGearSellHistory: id => gearSell.history(id),
  } satisfies PlainHandlers

  return {
    ...requests,
    async chooseGearSellFile({ window }: Sender, id: number): Promise<GearSellFileChoice> {
      const path = await chooseFile(SELL_FILE_DIALOG, window.destroyed ? null : window)
      if (path === null) return { canceled: true, settings: gearSell.settings(id) }
      const now = Date.now()
      const settings = await save(() => gearSell.importFile(id, path, now))
      announce(id, 'gear-sell', settings)
      return { canceled: false, settings }
    },
  }
}
