import type { PlainHandlers } from '../../shared/requests.ts'
import type { SettingsStores } from './stores.ts'

/** The window's requests about the settings of single areas. */
export function areaSettingsRequests(stores: SettingsStores) {
  const { ironTwins, demonLord, doomTower, grimForest, cursedCity, dungeonReplay, forge, factionWars } = stores
  return {
    getIronTwinsSettings: id => ironTwins.settings(id),
    saveIronTwinsSettings: (id, policy) => ironTwins.save(id, policy),

    getDemonLordPolicy: id => demonLord.settings(id),
    saveDemonLordPolicy: (id, policy) => demonLord.save(id, policy),
    getWeeklyClanBossSettings: id => demonLord.weeklySettings(id),
    saveWeeklyClanBossSettings: (id, settings) => demonLord.saveWeekly(id, settings),
    getDemonLordHold: id => demonLord.readDemonLordHold(id),
    getDemonLordHistory: id => demonLord.readDemonLordHistory(id),

    getDoomTowerPolicy: id => doomTower.settings(id),
    saveDoomTowerPolicy: (id, policy) => doomTower.save(id, policy),

    getGrimForestPolicy: id => grimForest.settings(id),
    saveGrimForestPolicy: (id, policy) => grimForest.save(id, policy),

    getCursedCitySettings: id => cursedCity.settings(id),
    saveCursedCitySettings: (id, update) => cursedCity.save(id, update),

    getDungeonReplaySettings: id => dungeonReplay.settings(id),
    saveDungeonReplaySettings: (id, update) => dungeonReplay.save(id, update),

    getForgeSettings: id => forge.settings(id),
    saveForgeSettings: (id, update) => forge.save(id, update),

    getFactionWarsSettings: id => factionWars.settings(id),
    saveFactionWarsSettings: (id, update) => factionWars.save(id, update),
  } satisfies PlainHandlers
}
