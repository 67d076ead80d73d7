import type { CodedMessage, LegResult, TabPhase } from '../../shared/observation.ts'
import { type After, after as realAfter } from '../engine/after.ts'
import type { EngineProcess } from '../engine/engine-process.ts'
import { recoveryDelay } from '../engine/engine-program.ts'
import { inBackground } from '../engine/in-background.ts'
import type { ObservationStore } from './observation.ts'
import { spawnEngineChild } from './observer.ts'

/** One running game process and the engine observer that reads it. */
export interface ClientTab {
  readonly pid: number
  phase: TabPhase
  /** Why the last attempt to start an observer failed. */
  error: CodedMessage | null
  child: EngineProcess | null
  /** Can be gone before the child is: a read that could not connect clears it. */
  port: number | null
  starting: boolean
  cancelRespawn: (() => void) | null
  /** Grows with every restart, back to 0 with every successful read. */
  recoveryAttempts: number
  /** Process listings in a row that did not name the pid. */
  misses: number
}

interface TabServices {
  store: ObservationStore
  exe: string
  /** Variables that tell the observers where the engine keeps its files. */
  variables: Record<string, string>
  /** Hears that a client is gone, with what it showed last. */
  onRemoved: (pid: number, last: LegResult | null) => void
  /** None in demo mode. */
  attachChecks: { forget(pid: number): void } | null
  after?: After
}

export function newTab(pid: number): ClientTab {
  return {
    pid,
    phase: 'spawning',
    error: null,
    child: null,
    port: null,
    starting: false,
    cancelRespawn: null,
    recoveryAttempts: 0,
    misses: 0,
  }
}

/** The registry of running game clients. Keeps an observer alive for each of them for as long as its tab exists. */
export class ClientTabs {
  readonly #services: TabServices
  readonly #after: After
  readonly #tabs = new Map<number, ClientTab>()
  /** Observers that have not announced their port yet. */
  readonly #pendingChildren = new Set<EngineProcess>()

  constructor(services: TabServices) {
    this.#services = services
    this.#after = services.after ?? realAfter
  }

  get(pid: number): ClientTab | undefined {
    return this.#tabs.get(pid)
  }

  /** In order of creation. */
  list(): ClientTab[] {
    return [...this.#tabs.values()]
  }

  /** True while the tab is registered and its observer is the given one. */
  isCurrent(tab: ClientTab, child: EngineProcess | null): boolean {
    return this.#isRegistered(tab) && tab.child === child
  }

  createTab(pid: number): void {
    if (this.#tabs.has(pid)) return
    const tab = newTab(pid)
    this.#tabs.set(pid, tab)
    this.#startEngineFor(tab)
  }

  removeTab(pid: number): void {
    const tab = this.#tabs.get(pid)
    if (!tab) return
    const { store, onRemoved, attachChecks } = this.#services
    tab.cancelRespawn?.()
    tab.child?.kill()
    const client = store.clients.get(pid)
    const last = client?.result ?? null
    if (client) store.invalidate(client)
    onRemoved(pid, last)
    attachChecks?.forget(pid)
    this.#tabs.delete(pid)
  }

  /** Leaves no tab and no observer behind. */
  reapAllChildren(): void {
    for (const pid of this.#tabs.keys()) this.removeTab(pid)
    for (const child of this.#pendingChildren) child.kill()
  }

  #isRegistered(tab: ClientTab): boolean {
    return this.#tabs.get(tab.pid) === tab
  }

  #startEngineFor(tab: ClientTab): void {
    if (this.#isRegistered(tab) && !tab.starting && !tab.child) inBackground('engine start', this.#observe(tab))
  }

  /** One observer of the tab's client, from its start to its end. */
  async #observe(tab: ClientTab): Promise<void> {
    Object.assign(tab, { starting: true, phase: 'spawning', error: null })
    const { exe, variables } = this.#services
    const start = { pid: tab.pid, exe, variables, after: this.#after, pending: this.#pendingChildren }
    const outcome = await spawnEngineChild(start)
    tab.starting = false
    if (!('child' in outcome)) {
      if (this.#isRegistered(tab)) this.#reject(tab, outcome)
      return
    }
    const { child, port } = outcome
    if (!this.#isRegistered(tab)) {
      child.kill()
      return
    }
    Object.assign(tab, { child, port, phase: 'attached', error: null })
    console.log(`engine pid ${tab.pid}: ready on 127.0.0.1:${port}`)
    const { exitCode } = await child.ended
    if (this.isCurrent(tab, child)) this.#detach(tab, exitCode)
  }

  #reject(tab: ClientTab, error: CodedMessage): void {
    Object.assign(tab, { child: null, port: null, phase: 'error', error })
    console.error(`${error.code}: ${error.message}`)
    this.#scheduleRespawn(tab)
  }

  #detach(tab: ClientTab, exitCode: number | null): void {
    const { store, attachChecks } = this.#services
    // An observer that ends well has lost its client's helper: the next listing has it attached again.
    if (exitCode === 0) attachChecks?.forget(tab.pid)
    Object.assign(tab, { child: null, port: null, phase: 'detached' })
    const client = store.clients.get(tab.pid)
    if (client) store.invalidate(client)
    this.#scheduleRespawn(tab)
  }

  #scheduleRespawn(tab: ClientTab): void {
    tab.cancelRespawn?.()
    tab.cancelRespawn = this.#after(recoveryDelay(tab.recoveryAttempts++), () => {
      tab.cancelRespawn = null
      this.#startEngineFor(tab)
    })
  }
}
