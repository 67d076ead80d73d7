import { setImmediate as nextTurn } from 'node:timers/promises'
import type { DailyKeyUsageDay, DailyWinsTotal } from '../../shared/daily-counts.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { LegResult } from '../../shared/observation.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { EngineProcess } from '../engine/engine-process.ts'
import { inBackground } from '../engine/in-background.ts'
import { type ClientTab, type ClientTabs, newTab } from './client-tabs.ts'
import { fetchSnapshot } from './fetch-snapshot.ts'
import type { LiveArenaObservedSessions } from './live-arena-observed-sessions.ts'
import type { ObservationStore, ObservedClient, TabState } from './observation.ts'

/** What the tick hands fresh samples to. Each is built by its own subsystem. */
export interface TickServices {
  store: ObservationStore
  tabs: Pick<ClientTabs, 'get' | 'list' | 'isCurrent'>
  liveArenaSessions: LiveArenaObservedSessions
  /** Fixture clients in place of the running ones; none outside demo mode. */
  demo: DemoFixtures | null
  /** Observe only: no sample starts any work. */
  smoke: boolean
  actions: ActionsOfTick
  routine: RoutineOfTick
  /** None in demo mode. */
  liveArena: LiveArenaOfTick | null
  autoStart: { observe(client: ObservedClient): void }
  dailyKeyUsage: { observe(account: SnapshotAccount, sessionId: string, capturedUtc: string): DailyKeyUsageDay | null }
  dailyLiveArenaWins: { observe(snapshot: SnapshotEnvelope, sessionId: string): DailyWinsTotal | null }
  resources: { observe(account: SnapshotAccount, capturedUtc: string): void }
  profiles: { onLoad(client: ObservedClient, accountId: number): void }
  syncStartupSquadGear(client: ObservedClient, account: SnapshotAccount): void
  runRewardChecks(): void
  read?: (pid: number, port: number) => Promise<LegResult>
}

export interface DemoFixtures {
  demoTabs(): TabState[]
  demoSnapshot(pid: number, tick: number): LegResult
}

/** A pending priority read of the action manager; only ever compared for identity. */
export type HoldRead = object

interface ActionsOfTick {
  pruneJournal(): void
  pendingHoldRead(client: ObservedClient): HoldRead | null
  finishHoldRead(client: ObservedClient, read: HoldRead | null): void
  retireClient(pid: number, successor: { sessionId: string; accountId: number | null }): void
  recoverIdleHost(client: ObservedClient): void
  accountEnabled(accountId: number, pid: number, sessionId: string): boolean
  accountMode(accountId: number): unknown
  collectPendingRewards(accountId: number, pid: number): void
}

interface RoutineOfTick {
  cancelReplacedResumes(): void
  observeClient(client: ObservedClient): void
  liveArenaSettings(accountId: number): unknown
  chain(accountId: number, pid: number): void
}

interface LiveArenaOfTick {
  resetHolds(snapshot: SnapshotEnvelope, options: { force: boolean }): boolean
  evaluate(snapshot: SnapshotEnvelope, policy: unknown, now: number): void
  /** True while a Live Arena match holds the foreground of the game client. */
  foreground(state: SnapshotEnvelope['state']): boolean
}

/** One read of one client, with everything as it was when the read began. */
interface Poll {
  tab: ClientTab
  client: ObservedClient
  child: EngineProcess | null
  port: number | null
  holdRead: HoldRead | null
}

/** A successful read that shows an account. */
interface Sample {
  client: ObservedClient
  snapshot: SnapshotEnvelope
  account: SnapshotAccount
}

const TICK_MS = 1000
/** The window asks again a second after each answer. So long before that, the reads begin. */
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
    const { actions, store, routine } = this.#services
    actions.pruneJournal()
    const tabs = this.#entries()
    store.sync(tabs)
    routine.cancelReplacedResumes()
    this.#ticks++
    for (const tab of tabs) this.observeTab(tab)
  }

  /** Starts a read of the client unless one is running. */
  observeTab(tab: ClientTab): void {
    const { store, actions, tabs, demo } = this.#services
    const { pid, child, port } = tab
    if (!demo && (tabs.get(pid) !== tab || !port)) return
    const client = store.begin(pid)
    if (!client) return
    const poll = { tab, client, child, port, holdRead: actions.pendingHoldRead(client) }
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
    await nextTurn()
    return demo ? demo.demoSnapshot(tab.pid, tick) : read(tab.pid, port as number)
  }

  /** False when the answer comes from an observer that was removed or replaced meanwhile. */
  #isCurrent({ tab, child }: Poll): boolean {
    return this.#services.demo !== null || this.#services.tabs.isCurrent(tab, child)
  }

  #take({ tab, client, child, holdRead }: Poll, result: LegResult): void {
    const { store, actions, routine, profiles, demo, smoke } = this.#services
    store.complete(client, result)
    const sample = sampleOf(client, result)
    if (result.ok) {
      const successor = { sessionId: client.sessionId, accountId: sample?.account.AccountId ?? null }
      actions.retireClient(client.pid, successor)
    }
    if (sample && !smoke) this.#prepareAccount(sample)
    this.#count(client, sample)
    if (sample && !demo) profiles.onLoad(client, sample.account.AccountId)
    routine.cancelReplacedResumes()
    routine.observeClient(client)
    if (!demo) recover(tab, child, result)
    if (holdRead && actions.pendingHoldRead(client) === holdRead) return
    if (sample && !smoke) this.#act(sample)
  }

  /** What an account needs once in each launch or in each run of its game process. */
  #prepareAccount({ client, snapshot, account }: Sample): void {
    const { store, liveArena, liveArenaSessions, syncStartupSquadGear } = this.#services
    syncStartupSquadGear(client, account)
    const { Status, StartedUtc, Arena } = snapshot.state
    if (!liveArena || Status !== 'candidate-state-validated' || !StartedUtc || Arena?.LiveMatchError != null) return
    if (liveArenaSessions.has(account.AccountId, StartedUtc)) return
    try {
      const reset = liveArena.resetHolds(snapshot, { force: true })
      if (reset) liveArenaSessions.remember(account.AccountId, StartedUtc)
    } catch (error) {
      store.event(client, 'error', `LIVE_ARENA_HOLD_RESET_FAILED: ${messageOf(error)}`)
    }
  }

  #count(client: ObservedClient, sample: Sample | null): void {
    const { dailyKeyUsage, dailyLiveArenaWins } = this.#services
    client.dailyKeyUsage = sample
      ? dailyKeyUsage.observe(sample.account, client.sessionId, sample.snapshot.captured_utc)
      : null
    client.dailyLiveArenaWins = sample ? dailyLiveArenaWins.observe(sample.snapshot, client.sessionId) : null
  }

  #act(sample: Sample): void {
    const { actions, autoStart, resources, routine, runRewardChecks, demo } = this.#services
    const { client, snapshot, account } = sample
    if (!demo) {
      autoStart.observe(client)
      actions.recoverIdleHost(client)
      this.#followLiveArena(sample)
    }
    actions.collectPendingRewards(account.AccountId, client.pid)
    runRewardChecks()
    resources.observe(account, snapshot.captured_utc)
    routine.chain(account.AccountId, client.pid)
  }

  /** Keeps the books of a match that the operator plays while the routine does not. */
  #followLiveArena({ client, snapshot, account: { AccountId } }: Sample): void {
    const { actions, liveArena, routine } = this.#services
    if (!liveArena?.foreground(snapshot.state)) return
    const driven = actions.accountEnabled(AccountId, client.pid, client.sessionId) && !actions.accountMode(AccountId)
    if (!driven) liveArena.evaluate(snapshot, routine.liveArenaSettings(AccountId), Date.now())
  }

  /** Settles the priority read that this read served, and goes on at once when a newer one waits. */
  #finish({ tab, client, child, holdRead }: Poll): void {
    const { store, actions } = this.#services
    if (store.clients.get(client.pid) !== client) return
    const replaced = tab.child !== child
    if (!replaced) actions.finishHoldRead(client, holdRead)
    const pending = actions.pendingHoldRead(client)
    if (replaced || (pending && pending !== holdRead)) this.observeTab(tab)
  }
}

function sampleOf(client: ObservedClient, result: LegResult): Sample | null {
  const account = result.ok ? result.snapshot.state.Account : null
  return result.ok && account ? { client, snapshot: result.snapshot, account } : null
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
