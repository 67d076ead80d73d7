import type { AnnouncePolicySaved, PlainHandlers } from '../../shared/requests.ts'
import type { SettingsStores } from './stores.ts'

/** The window's requests about the settings and battles of the arenas. */
export function arenaRequests({ classicArena, tagArena, liveArena }: SettingsStores, announce: AnnouncePolicySaved) {
  return {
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
  } satisfies PlainHandlers
}
