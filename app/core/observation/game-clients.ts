import { join } from 'node:path'
import type { ChampionCatalog } from '../../shared/champions.ts'
import type { LegResult } from '../../shared/observation.ts'
import type { Shell } from '../../shell/platform.ts'
import { createAttachChecks } from './attach-checks.ts'
import type { ClientBindings } from './client-binding.ts'
import { ClientScan } from './client-scan.ts'
import { ClientTabs } from './client-tabs.ts'
import { ClientTermination } from './client-termination.ts'
import type { ObservationStore } from './observation.ts'
import { type DemoFixtures, ObservationTick, type SampleRoad } from './observation-tick.ts'
import { observationRequests } from './requests.ts'

interface GameClientsOptions {
  shell: Pick<Shell, 'installed' | 'folders' | 'openFolder' | 'showWarning'>
  exe: string
  /** Fixture clients; only in demo mode. */
  demo: DemoFixtures | null
  smoke: boolean
  store: ObservationStore
  bindings: ClientBindings
  championCatalog: () => Promise<ChampionCatalog | null>
  /** Why a command that was sent, or is to be, cannot be written down; null while it can. */
  recordsFailure: () => unknown
  /** Variables that tell the observers where the engine keeps its files. */
  variables: Record<string, string>
  /** Where samples go, and who hears that a client left. */
  road: SampleRoad & { leave(pid: number, last: LegResult | null): void }
}

/** Every game client of this machine: found, observed, shown and, on demand, ended. */
export function openGameClients(options: GameClientsOptions) {
  const { shell, demo, smoke, store, road } = options
  const { folders, installed } = shell
  const mode = demo ? 'demo' : 'live'
  const attachChecks = createAttachChecks({
    demo: demo !== null,
    projectRoot: installed ? folders.resources : folders.projectRoot,
    nativeDirectory: installed ? join(folders.resources, 'native') : undefined,
    log: line => console.log(`helper attach: ${line}`),
  })
  const tabs = new ClientTabs({ ...options, onRemoved: road.leave, attachChecks })
  const scan = new ClientScan({ tabs, attachChecks })
  const tick = new ObservationTick({ store, tabs, demo, road })
  const termination = new ClientTermination({
    ...options,
    tabs,
    available: !demo && !smoke,
    showWarning: (window, box) => shell.showWarning(window, box),
  })
  return {
    /** Reads one client at once, unless a read of it is running. */
    observe(pid: number): void {
      const tab = tabs.get(pid)
      if (tab) tick.observeTab(tab)
    },
    setDemoClientCount: (count: number) => tick.setDemoClientCount(count),
    requests: observationRequests({
      ...options,
      mode,
      tabs,
      scan,
      tick,
      termination,
      openFolder: folder => shell.openFolder(folder),
    }),
    start(): void {
      if (!demo) scan.start()
      tick.start()
    },
    stop(): void {
      scan.stop()
      tick.stop()
      attachChecks?.stop()
      store.setRecording(false, mode)
      tabs.reapAllChildren()
    },
  }
}
