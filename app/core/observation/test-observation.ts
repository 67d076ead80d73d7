import type { ClientTabs } from './client-tabs.ts'
import type { ObservationStore } from './observation.ts'
import { ObservationTick, type SampleRoad, type TickServices } from './observation-tick.ts'

const nothing = () => {}

/** A road on which nobody waits for samples. */
const quietRoad: SampleRoad = {
  prepare: nothing,
  pendingRead: () => null,
  observe: nothing,
  act: nothing,
  finishRead: nothing,
}

/** A tick for tests whose samples go nowhere but into the store. */
export function quietTick(
  store: ObservationStore,
  tabs: Pick<ClientTabs, 'get' | 'list' | 'isCurrent'>,
  services: Partial<TickServices> = {},
): ObservationTick {
  return new ObservationTick({ store, tabs, demo: null, road: quietRoad, ...services })
}
