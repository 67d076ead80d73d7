import { readFileSync } from 'node:fs'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import { HOUR_MS } from '../../shared/time.ts'
import type { Release } from '../../shell/update/release.ts'
import type { WindowsUpdater } from '../../shell/update/windows-updater.ts'
import { inBackground } from '../engine/in-background.ts'
import { writePatiently } from '../files/durable-file.ts'

const CHECK_INTERVAL_MS = 4 * HOUR_MS

interface DesktopUpdatesOptions {
  /** Null where the system cannot update itself. */
  updater: Pick<WindowsUpdater, 'newerRelease' | 'download' | 'startInstaller'> | null
  /** Holds whether updates are looked for by themselves. */
  file: string
  version: string
  publish: (status: DesktopUpdateStatus) => void
  quit: () => void
}

/** Looks for updates by itself, but installs one only when the operator says so. */
export class DesktopUpdates {
  readonly #options: DesktopUpdatesOptions
  #status: DesktopUpdateStatus
  #found: Release | null = null
  #timer: NodeJS.Timeout | undefined

  constructor(options: DesktopUpdatesOptions) {
    const { updater, file, version } = options
    this.#options = options
    this.#status = updater
      ? { ...unavailableStatus(version), phase: 'idle', automatic: readAutomatic(file) }
      : unavailableStatus(version)
  }

  get status(): DesktopUpdateStatus {
    return this.#status
  }

  /** Checks at once, then every four hours, unless the operator has switched that off. */
  start(): void {
    if (!this.#status.automatic || this.#timer) return
    const check = () => inBackground('Desktop update check', this.check())
    this.#timer = setInterval(check, CHECK_INTERVAL_MS)
    check()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  setAutomatic(enabled: unknown): void {
    const { updater, file } = this.#options
    if (!updater || typeof enabled !== 'boolean') throw new Error('Expected an installed app and an On or Off value.')
    if (enabled === this.#status.automatic) return
    writePatiently(file, JSON.stringify(enabled))
    this.#update({ automatic: enabled })
    if (enabled) this.start()
    else this.stop()
  }

  async check(): Promise<void> {
    const { updater } = this.#options
    const isBusy = ['checking', 'downloading', 'installing'].includes(this.#status.phase)
    if (!updater || isBusy) return
    this.#update({ phase: 'checking', updateVersion: null, error: null })
    try {
      this.#found = await updater.newerRelease()
      this.#update(this.#found ? { phase: 'available', updateVersion: this.#found.version } : { phase: 'current' })
    } catch (error) {
      console.error('Desktop update check failed:', error)
      this.#update({ phase: 'error', error: 'Couldn’t check for updates. Try again.' })
    }
  }

  /** Ends the system when the installer runs; a failure leaves the update to be tried again. */
  async downloadAndInstall(): Promise<void> {
    const { updater, quit } = this.#options
    if (!updater || !this.#found || this.#status.phase !== 'available') return
    this.#update({ phase: 'downloading', progress: null, error: null })
    let installer: string
    try {
      installer = await updater.download(this.#found, percent => this.#showProgress(Math.floor(percent)))
    } catch (error) {
      console.error('Desktop update download failed:', error)
      this.#update({ phase: 'available', progress: null, error: 'Couldn’t download the update. Try again.' })
      return
    }
    this.#update({ phase: 'installing', progress: null })
    try {
      await updater.startInstaller(installer)
    } catch (error) {
      console.error('Desktop update installer failed:', error)
      this.#update({ phase: 'available', error: 'Couldn’t start the installer. Try again.' })
      return
    }
    quit()
  }

  #showProgress(progress: number): void {
    if (progress !== this.#status.progress) this.#update({ progress })
  }

  #update(changes: Partial<DesktopUpdateStatus>): void {
    this.#status = { ...this.#status, ...changes }
    this.#options.publish(this.#status)
  }
}

export function unavailableStatus(version: string): DesktopUpdateStatus {
  return { version, automatic: false, phase: 'unavailable', updateVersion: null, progress: null, error: null }
}

/** On, unless the file says that it is off. */
function readAutomatic(file: string): boolean {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) !== false
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.error('Desktop update settings:', error)
    return true
  }
}
