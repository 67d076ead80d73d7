import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import type { PlainHandlers } from '../../shared/requests.ts'
import type { Shell } from '../../shell/platform.ts'
import { createSignedWindowsUpdater } from '../../shell/update/signed-update-provider.ts'
import type { WindowsUpdater } from '../../shell/update/windows-updater.ts'
import { DesktopUpdates, unavailableStatus } from './desktop-updates.ts'
import type { RunMode } from './run-mode.ts'

/** Keeps the network and the disk free while the system starts. */
const UPDATES_DEFER_MS = 15_000

interface PackagedUpdatesOptions {
  shell: Pick<Shell, 'installed' | 'version' | 'folders' | 'quit'>
  mode: Pick<RunMode, 'demo' | 'smoke'>
  profile: string
  publish: (status: DesktopUpdateStatus) => void
}

/** The one update manager, built when it is first needed: some time after the start, or by a request. */
export class PackagedUpdates {
  readonly #options: PackagedUpdatesOptions
  #manager: DesktopUpdates | null = null
  #deferredStart: NodeJS.Timeout | undefined

  constructor(options: PackagedUpdatesOptions) {
    this.#options = options
  }

  startLater(): void {
    this.#deferredStart = setTimeout(() => {
      const updates = this.getUpdates()
      this.#options.publish(updates.status)
      updates.start()
    }, UPDATES_DEFER_MS)
  }

  stop(): void {
    clearTimeout(this.#deferredStart)
    this.#manager?.stop()
  }

  getUpdates(): DesktopUpdates {
    const { shell, profile, publish } = this.#options
    this.#manager ??= new DesktopUpdates({
      updater: packagedUpdater(this.#options),
      file: join(profile, 'desktop-updates.json'),
      version: shell.version,
      publish,
      quit: () => shell.quit(),
    })
    return this.#manager
  }

  getUpdatesStatus(): DesktopUpdateStatus {
    return this.#manager?.status ?? unavailableStatus(this.#options.shell.version)
  }
}

/** The window's requests about updates of the system itself. */
export function updateRequests(updates: PackagedUpdates) {
  return {
    getDesktopUpdateStatus: () => updates.getUpdatesStatus(),
    setDesktopUpdateAutomatic: enabled => updates.getUpdates().setAutomatic(enabled),
    checkForDesktopUpdate: () => updates.getUpdates().check(),
    installDesktopUpdate: () => updates.getUpdates().downloadAndInstall(),
  } satisfies PlainHandlers
}

/** Null unless this is an installed build for Windows that knows its feed, in ordinary use. */
function packagedUpdater({ shell, mode }: PackagedUpdatesOptions): WindowsUpdater | null {
  const feedFile = join(shell.folders.resources, 'desktop-update-feed.json')
  const isOrdinaryUse = shell.installed && process.platform === 'win32' && !mode.demo && !mode.smoke
  if (!isOrdinaryUse || !existsSync(feedFile)) return null
  try {
    return createSignedWindowsUpdater(feedFile, shell.version)
  } catch (error) {
    console.error('Desktop update configuration:', error)
    return null
  }
}
