import type { ClientTabs } from './client-tabs.ts'
import { LiveArenaObservedSessions } from './live-arena-observed-sessions.ts'
import type { ObservationStore } from './observation.ts'
import { ObservationTick, type TickServices } from './observation-tick.ts'

const nothing = () => {}

/** A tick for tests whose samples go nowhere but into the store. */
export function quietTick(
  store: ObservationStore,
  tabs: Pick<ClientTabs, 'get' | 'list' | 'isCurrent'>,
  services: Partial<TickServices> = {},
): ObservationTick {
  return new ObservationTick({
    store,
    tabs,
    liveArenaSessions: new LiveArenaObservedSessions(),
    demo: null,
    smoke: false,
    actions: {
      pruneJournal: nothing,
      pendingHoldRead: () => null,
      finishHoldRead: nothing,
      retireClient: nothing,
      recoverIdleHost: nothing,
      accountEnabled: () => false,
      accountMode: nothing,
      collectPendingRewards: nothing,
    },
    routine: {
      cancelReplacedResumes: nothing,
      observeClient: nothing,
      liveArenaSettings: nothing,
      chain: nothing,
    },
    liveArena: null,
    autoStart: { observe: nothing },
    dailyKeyUsage: { observe: () => null },
    dailyLiveArenaWins: { observe: () => null },
    resources: { observe: nothing },
    profiles: { onLoad: nothing },
    syncStartupSquadGear: nothing,
    runRewardChecks: nothing,
    ...services,
  })
}
