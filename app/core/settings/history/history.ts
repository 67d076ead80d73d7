import type { PlainHandlers } from '../../../shared/requests.ts'
import type { LiveArenaStore } from '../live-arena-store.ts'
import { DailyKeyUsage } from './daily-key-usage.ts'
import { DailyLiveArenaWins } from './daily-live-arena-wins.ts'
import { ResourceHistoryStore } from './resource-history-store.ts'
import { ResourceTracker } from './resource-tracker.ts'

/** What accounts gained, spent and won, counted from one sample to the next. */
export function openHistory(durablePath: (name: string) => string, liveArena: LiveArenaStore) {
  const resources = new ResourceHistoryStore(durablePath('resource-history.sqlite'))
  const keys = new ResourceHistoryStore(durablePath('daily-key-usage.sqlite'))
  return {
    resources: new ResourceTracker(resources),
    dailyKeyUsage: new DailyKeyUsage(keys),
    dailyLiveArenaWins: new DailyLiveArenaWins(liveArena),
    requests: {
      getResourceHistoryDays: id => resources.days(id),
      getResourceHistoryDay: (id, day) => resources.day(id, day),
      getResourceHistoryMonth: (id, month) => resources.month(id, month),
    } satisfies PlainHandlers,
    stop() {
      resources.close()
      keys.close()
    },
  }
}
