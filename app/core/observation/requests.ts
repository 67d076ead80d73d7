import { mkdir } from 'node:fs/promises'
import type { ChampionCatalog } from '../../shared/champions.ts'
import { messageOf } from '../../shared/message-of.ts'
import type {
  AccountIdentity,
  LegResult,
  ObservationMode,
  ObservationWorkspace,
  RecordingState,
  TabList,
  WorkspaceSnapshot,
} from '../../shared/observation.ts'
import { INT32_MAX } from '../../shared/shape.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import type { ClientScan } from './client-scan.ts'
import type { ClientTabs } from './client-tabs.ts'
import type { ClientTermination } from './client-termination.ts'
import type { ObservationStore } from './observation.ts'
import type { ObservationTick } from './observation-tick.ts'
import { legFailure, MESSAGE } from './observer-failures.ts'

interface ObservationRequestServices {
  mode: ObservationMode
  store: ObservationStore
  tabs: ClientTabs
  scan: Pick<ClientScan, 'scanError'>
  recordsFailure: () => unknown
  tick: Pick<ObservationTick, 'keepStepWithWindow'>
  termination: ClientTermination
  championCatalog: () => Promise<ChampionCatalog | null>
  openFolder: Shell['openFolder']
}

/** The window's requests about game clients, their observation and its recording. */
export function observationRequests(services: ObservationRequestServices) {
  const { mode, store, tabs, scan, tick, termination, championCatalog, openFolder } = services
  const fault = () => scan.scanError ?? recordsFault(services.recordsFailure())
  return {
    getTabs: (): TabList => ({
      scanError: scan.scanError,
      tabs: tabs.list().map(({ pid, phase, error }) => ({ pid, phase, error })),
    }),

    getClientState(rawPid: number): LegResult {
      const pid = checkPid(rawPid)
      if (!tabs.get(pid)?.port) return legFailure('ENGINE_CONNECT_REFUSED', MESSAGE.ENGINE_CONNECT_REFUSED(pid))
      return store.clients.get(pid)?.result ?? legFailure('OBSERVATION_WARMING', 'Waiting for the first read.')
    },

    terminateRaidClient: (sender: Sender, request: AccountIdentity): Promise<void> =>
      termination.terminate(sender, request),

    getObservation: (): ObservationWorkspace => store.workspace(mode, fault()),

    getObservationSnapshot(sinceVersion: number | null): WorkspaceSnapshot {
      tick.keepStepWithWindow()
      return store.workspaceSnapshot(mode, fault(), sinceVersion)
    },

    setRecording(active: boolean): RecordingState {
      if (typeof active !== 'boolean') throw new Error('Recording state must be boolean.')
      return store.setRecording(active, mode)
    },

    addMarker(pid: number, text: string): void {
      store.marker(checkPid(pid), text)
    },

    async revealRecordings(): Promise<void> {
      await mkdir(store.directory, { recursive: true })
      const failure = await openFolder(store.directory)
      if (failure) throw new Error(failure)
    },

    getChampionNames: (): Promise<ChampionCatalog | null> => championCatalog(),
  }
}

function recordsFault(failure: unknown): string | null {
  if (failure === null) return null
  return `What Corvane does cannot be written down (${messageOf(failure)}). A command is sent only once it is written down.`
}

/** A client named by its pid alone; numeric text counts as the number. */
export function checkPid(raw: unknown): number {
  const pid = Number(raw)
  if (!Number.isInteger(pid) || pid < 1 || pid > INT32_MAX) throw new Error('pid must be an integer in 1..2147483647')
  return pid
}
