import type { LegResult } from '../../shared/observation.ts'
import type { EngineProcess } from '../engine/engine-process.ts'
import { inBackground } from '../engine/in-background.ts'
import { ownTurn } from '../engine/own-turn.ts'
import { type ClientTab, type ClientTabs, newTab } from './client-tabs.ts'
import { fetchSnapshot } from './fetch-snapshot.ts'
import type { ObservationStore, ObservedClient, TabState } from './observation.ts'

export interface TickServices {
  store: ObservationStore
  tabs: Pick<ClientTabs, 'get' | 'list' | 'isCurrent'>
  /** Fixture clients in place of the running ones; none outside demo mode. */
  demo: DemoFixtures | null
  road: SampleRoad
  read?: (pid: number, port: number) => Promise<LegResult>
}

export interface DemoFixtures {
  demoTabs(): TabState[]
  demoSnapshot(pid: number, tick: number): LegResult
}

/** A priority read that somebody waits for; only ever compared for identity. */
export type PriorityRead = object

/** The way of each read through the subsystems that follow it. */
export interface SampleRoad {
  /** Once before each round of reads. */
  prepare(): void
  pendingRead(client: ObservedClient): PriorityRead | null
  /** Takes note of whatever was read, a failure included. */
  observe(client: ObservedClient, result: LegResult): void
  /** May start work for the account. Left out while a priority read still waits for a better sample. */
  act(client: ObservedClient, result: LegResult): void
  /** Hears that a read ended that began while this priority read was waiting. */
  finishRead(client: ObservedClient, read: PriorityRead | null): void
}

/** One read of one client, with everything as it was when the read began. */
interface Poll {
  tab: ClientTab
  client: ObservedClient
  child: EngineProcess | null
  port: number | null
  /** Waited for this client when the read began. */
  awaited: PriorityRead | null
}

const TICK_MS = 1000
/** So long before the window asks, which it does once a second, the reads begin. */
const LEAD_MS = 100
/** By so much at the most a beat is longer or shorter, to fall into step with the window. */
const MOST_CORRECTION_MS = 100

/** Reads every game client once a second and hands each fresh sample, in a fixed order, to whoever acts on it. */
export class ObservationTick {
  readonly #services: TickServices
  #ticks = 0
  #demoClientCount = Number.POSITIVE_INFINITY
  #timer: NodeJS.Timeout | undefined
  #stopped = false
  #nextAt = 0
  #correction = 0

  constructor(services: TickServices) {
    this.#services = services
  }

  start(): void {
    this.#nextAt = performance.now()
    this.#beat()
  }

  /** What is still being read then goes to nobody. */
  stop(): void {
    this.#stopped = true
    clearTimeout(this.#timer)
  }

  /** To be told whenever the window was answered: news then waits for the window as briefly as it can. */
  keepStepWithWindow(): void {
    const late = (performance.now() - LEAD_MS - this.#nextAt) % TICK_MS
    const nearest = late < -TICK_MS / 2 ? late + TICK_MS : late
    this.#correction = Math.min(Math.max(nearest, -MOST_CORRECTION_MS), MOST_CORRECTION_MS)
  }

  /** Shows only the first fixture clients. */
  setDemoClientCount(count: number): void {
    this.#demoClientCount = count
    this.observeAll()
  }

  observeAll(): void {
    const { store, road } = this.#services
    const tabs = this.#entries()
    store.sync(tabs)
    road.prepare()
    this.#ticks++
    for (const tab of tabs) this.observeTab(tab)
  }

  /** Starts a read of the client unless one is running. */
  observeTab(tab: ClientTab): void {
    const { store, road, tabs, demo } = this.#services
    const { pid, child, port } = tab
    if (!demo && (tabs.get(pid) !== tab || !port)) return
    const client = store.begin(pid)
    if (!client) return
    const poll = { tab, client, child, port, awaited: road.pendingRead(client) }
    inBackground(`observation of pid ${pid}`, this.#poll(poll))
  }

  #beat(): void {
    const now = performance.now()
    this.#nextAt = Math.max(this.#nextAt + TICK_MS + this.#correction, now)
    this.#correction = 0
    this.#timer = setTimeout(() => this.#beat(), this.#nextAt - now)
    this.observeAll()
  }

  #entries(): ClientTab[] {
    const { demo, tabs } = this.#services
    if (!demo) return tabs.list()
    const fixtures = demo.demoTabs().slice(0, this.#demoClientCount)
    return fixtures.map(tab => Object.assign(newTab(tab.pid), tab))
  }

  async #poll(poll: Poll): Promise<void> {
    const { store } = this.#services
    const { client } = poll
    try {
      const result = await this.#read(poll)
      if (this.#stopped) return
      if (this.#isCurrent(poll)) this.#take(poll, result)
      else client.inFlight = false
    } catch (error) {
      if (this.#isCurrent(poll)) store.fail(client, error)
      else client.inFlight = false
    }
    this.#finish(poll)
  }

  /** Never inside the caller, who may be in the middle of its own work. */
  async #read({ tab, port }: Poll): Promise<LegResult> {
    const { demo, read = fetchSnapshot } = this.#services
    const tick = this.#ticks
    await ownTurn()
    return demo ? demo.demoSnapshot(tab.pid, tick) : read(tab.pid, port as number)
  }

  /** False when the answer comes from an observer that was removed or replaced meanwhile. */
  #isCurrent({ tab, child }: Poll): boolean {
    return this.#services.demo !== null || this.#services.tabs.isCurrent(tab, child)
  }

  #take({ tab, client, child, awaited }: Poll, result: LegResult): void {
    const { store, road, demo } = this.#services
    store.complete(client, result)
    road.observe(client, result)
    if (!demo) recover(tab, child, result)
    if (awaited && road.pendingRead(client) === awaited) return
    road.act(client, result)
  }

  /** Settles the priority read that this read served, and goes on at once when a newer one waits. */
  #finish({ tab, client, child, awaited }: Poll): void {
    const { store, road } = this.#services
    if (store.clients.get(client.pid) !== client) return
    const replaced = tab.child !== child
    if (!replaced) road.finishRead(client, awaited)
    const pending = road.pendingRead(client)
    if (replaced || (pending && pending !== awaited)) this.observeTab(tab)
  }
}

/** An observer that refuses connections is replaced; one that answers has earned a quick restart next time. */
function recover(tab: ClientTab, child: EngineProcess | null, result: LegResult): void {
  if (result.ok) {
    tab.recoveryAttempts = 0
  } else if (result.code === 'ENGINE_CONNECT_REFUSED') {
    tab.port = null
    child?.kill()
  }
}
