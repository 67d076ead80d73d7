import { type After, after as realAfter } from '../engine/after.ts'
import { inBackground } from '../engine/in-background.ts'
import type { ClientTabs } from './client-tabs.ts'
import { listRaidPids } from './process-listing.ts'

interface ScanOptions {
  tabs: ClientTabs
  attachChecks: { sync(pids: ReadonlySet<number>): void } | null
  after?: After
}

const SCAN_INTERVAL_FAST_MS = 2000
const SCAN_INTERVAL_STEADY_MS = 5000
/** So many scans pass before a quiet picture is believed. */
const INITIAL_DISCOVERY_SCANS = 3
const DROP_AFTER_MISSES = 2

/** Keeps the tabs in step with the game processes that the system lists. */
export class ClientScan {
  scanError: string | null = null
  readonly #options: Required<ScanOptions>
  #active = false
  #pending = false
  #completedScans = 0
  #cancelNext = () => {}

  constructor(options: ScanOptions) {
    this.#options = { after: realAfter, ...options }
  }

  /** The first scan begins at once. */
  start(): void {
    this.#active = true
    this.#run()
  }

  stop(): void {
    this.#active = false
    this.#cancelNext()
  }

  nextScanDelayMs(): number {
    const settled =
      this.#completedScans >= INITIAL_DISCOVERY_SCANS &&
      !this.scanError &&
      this.#options.tabs.list().every(tab => tab.phase === 'attached' && tab.misses === 0)
    return settled ? SCAN_INTERVAL_STEADY_MS : SCAN_INTERVAL_FAST_MS
  }

  async scan(): Promise<void> {
    if (this.#pending || !this.#active) return
    this.#pending = true
    const listing = await listRaidPids()
    this.#pending = false
    this.#completedScans++
    if (!listing.ok) this.scanError = `client scan failed: ${listing.message}`
    this.#scheduleNextScan()
    if (!listing.ok || !this.#active) return
    this.scanError = null
    const listed = new Set(listing.pids)
    this.#addTabs(listed)
    this.#dropTabs(listed)
    this.#options.attachChecks?.sync(listed)
    this.#scheduleNextScan()
  }

  #run(): void {
    inBackground('client scan', this.scan())
  }

  #scheduleNextScan(): void {
    if (!this.#active) return
    this.#cancelNext()
    this.#cancelNext = this.#options.after(this.nextScanDelayMs(), () => this.#run())
  }

  #addTabs(listed: ReadonlySet<number>): void {
    const { tabs } = this.#options
    for (const pid of listed) {
      if (tabs.get(pid)) continue
      console.log(`client scan: new Raid client pid ${pid} → new tab (auto-attach)`)
      tabs.createTab(pid)
    }
  }

  /** One listing can miss a process that is there. */
  #dropTabs(listed: ReadonlySet<number>): void {
    const { tabs } = this.#options
    for (const tab of tabs.list()) {
      tab.misses = listed.has(tab.pid) ? 0 : tab.misses + 1
      if (tab.misses < DROP_AFTER_MISSES) continue
      console.log(`client scan: Raid client pid ${tab.pid} is gone → tab drops (CLIENT_GONE engine leg exacts exit 0)`)
      tabs.removeTab(tab.pid)
    }
  }
}
