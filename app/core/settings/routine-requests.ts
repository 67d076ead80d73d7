import type { PlainHandlers } from '../../shared/requests.ts'
import type { SettingsStores } from './stores.ts'

/** The window's requests about what the daily routine goes by, and about what came of it. */
export function routineSettingsRequests({ dailyPolicy, runOrder, resourceHistory }: SettingsStores, demo: boolean) {
  return {
    getDailyPolicy: ({ accountId }) => dailyPolicy.settings(accountId),
    saveDailyPolicy: ({ accountId }, settings) => dailyPolicy.save(accountId, settings),

    getRunOrder: id => runOrder.settings(id),
    saveRunOrder: (id, plan) => runOrder.save(id, plan),
    /** The window kept plans of both modes; each mode takes only its own. */
    importRunOrder(ofDemo, id, plan) {
      if (typeof ofDemo !== 'boolean') throw new Error('Invalid Run Order mode.')
      if (ofDemo === demo) runOrder.importLegacy(id, plan)
    },

    getResourceHistoryDays: id => resourceHistory.days(id),
    getResourceHistoryDay: (id, day) => resourceHistory.day(id, day),
    getResourceHistoryMonth: (id, month) => resourceHistory.month(id, month),
  } satisfies PlainHandlers
}
