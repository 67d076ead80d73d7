import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { stamp } from '../../app/shared/time.ts'
import type { EngineRequest } from '../actions/engine-request.ts'
import { type ActionFault, type Departure, patched, type Scenario } from '../scenario.ts'
import { type Account, createAccount, liveUntil } from './account.ts'
import { abandonLiveArena, LOBBY, screensOf } from './live-arena.ts'

/** One game process. */
export interface Client {
  readonly pid: number
  readonly startedUtc: string
  /** The account that is logged in. */
  account: Account | null
  /** Context classes of the open screens. */
  screens: string[]
  /** The screens that the scenario last asked for; the player moves on from there. */
  askedScreens: string[] | undefined
  /** What its screens come to by themselves, and when. */
  upcoming: { at: number; screens: string[] } | null
  /** The Live Arena has chosen its screens. */
  isAtMatch: boolean
  hasEnded: boolean
}

export const BASTION = ['VillageContext', 'VillageHUDContext']

/** The whole simulated game: its accounts, which live on, and the clients that run now. */
export class Game {
  readonly #readScenario: () => Scenario
  readonly #now: () => number
  readonly #accounts = new Map<number, Account>()
  readonly #clients = new Map<number, Client>()
  /** The amounts that the scenario has set, as it wrote them. */
  readonly #stocked = new Map<string, number>()
  #look: Promise<Scenario> | null = null
  /** Those that a run has met, by their names. */
  readonly #metFaults = new Map<string, ActionFault>()

  constructor(readScenario: () => Scenario, now: () => number = Date.now) {
    this.#readScenario = readScenario
    this.#now = now
  }

  now(): number {
    return this.#now()
  }

  /** What the clock of the player's machine shows. */
  clock(): number {
    return this.#now() + (this.#readScenario().clockErrorMs ?? 0)
  }

  /** How an answer departs now from what the game would say; `pid` is null for what belongs to no client. */
  departure(name: string, pid: number | null): Departure {
    const { answers, clients } = this.#readScenario()
    return (pid === null ? answers : clients[pid]?.answers)?.[name] ?? {}
  }

  /** The running clients by their process ids. */
  clients(): Client[] {
    const pids = new Set([...this.#clients.keys(), ...Object.keys(this.#readScenario().clients).map(Number)])
    return [...pids].sort((a, b) => a - b).flatMap(pid => this.client(pid) ?? [])
  }

  /** A running client as the scenario wants it now. One that the scenario no longer names is gone for good. */
  client(pid: number): Client | null {
    const said = this.#readScenario().clients[pid]
    let client = this.#clients.get(pid)
    if (!said) {
      this.#clients.delete(pid)
      return null
    }
    if (!client || (said.startedUtc && said.startedUtc !== client.startedUtc)) {
      const startedUtc = said.startedUtc ?? stamp(this.#now())
      const calm = { screens: BASTION, askedScreens: undefined, upcoming: null, isAtMatch: false }
      client = { pid, startedUtc, account: null, ...calm, hasEnded: false }
      this.#clients.set(pid, client)
    }
    const account = said.account === undefined ? null : this.account(said.account)
    if (account && account.id !== client.account?.id) {
      abandonLiveArena(account.liveArena)
      Object.assign(client, { screens: BASTION, isAtMatch: false })
    }
    client.account = account
    if (!isDeepStrictEqual(said.screens, client.askedScreens)) client.screens = said.screens ?? BASTION
    client.askedScreens = said.screens
    if (client.upcoming && client.upcoming.at <= this.#now()) {
      client.screens = client.upcoming.screens
      client.upcoming = null
    }
    // A match in the Live Arena has the game to itself, and whoever leaves it is in the lobby.
    const match = client.account && screensOf(client.account.liveArena)
    client.screens = match ?? (client.isAtMatch ? [LOBBY] : client.screens)
    client.isAtMatch = match !== null
    return client.hasEnded ? null : client
  }

  /** An account as it stands now; null for one that the game does not know. */
  account(id: number): Account | null {
    const scenario = this.#readScenario()
    const said = scenario.accounts[id]
    if (!said) return null
    const now = this.#now()
    const traits = { ...said, isLively: said.pace === 'lively', champions: said.champions ?? 600 }
    const account = this.#accounts.get(id) ?? patched(createAccount(id, traits, now), said.begins ?? {})
    this.#accounts.set(id, account)
    account.name = said.name
    account.level = said.level
    account.isLively = traits.isLively
    liveUntil(account, now)
    this.#applyStock(account, said.stock ?? {}, now)
    return account
  }

  accounts(): Account[] {
    return Object.keys(this.#readScenario().accounts).flatMap(id => this.account(Number(id)) ?? [])
  }

  /** What goes wrong with a run that starts now; each fault happens once. */
  faultOf({ action, accountId, liveArenaAction }: EngineRequest): ActionFault {
    const met = { action, account: accountId, step: liveArenaAction?.step }
    const fitting = Object.entries(this.#readScenario().faults ?? {}).filter(([, fault]) =>
      (['action', 'account', 'step'] as const).every(name => (fault[name] ?? met[name]) === met[name]),
    )
    const isNew = ([id]: [string, ActionFault]) => !this.#metFaults.has(id)
    const [id, said] = fitting.find(isNew) ?? fitting.find(([, { isUsual }]) => isUsual) ?? []
    if (!id || !said) return {}
    const fault = this.#metFaults.get(id) ?? said
    this.#metFaults.set(id, fault)
    return fault
  }

  /** Lets so much time pass as the fault that a run has met says by then; none once it is out of the scenario. */
  async holdBack(
    fault: ActionFault,
    what: 'afterMs' | 'costAfterMs' | 'effectAfterMs',
    unlessGiven = 0,
  ): Promise<void> {
    const [id = ''] = [...this.#metFaults].find(([, met]) => met === fault) ?? []
    const since = Date.now()
    for (let { faults } = this.#readScenario(); ; { faults } = await this.#nextLook()) {
      const said = faults?.[id]
      if (!said || Date.now() >= since + (said[what] ?? unlessGiven)) return
    }
  }

  /** Everything that is held back looks into the scenario at the same time. */
  #nextLook(): Promise<Scenario> {
    this.#look ??= wait(10).then(() => {
      this.#look = null
      return this.#readScenario()
    })
    return this.#look
  }

  /** How long a step of an action takes, in ms. */
  stepTime(): number {
    return this.#readScenario().stepMs ?? 20
  }

  #applyStock(account: Account, stock: Record<string, number>, now: number): void {
    for (const [type, amount] of Object.entries(stock)) {
      const key = `${account.id}:${type}`
      if (this.#stocked.get(key) === amount) continue
      this.#stocked.set(key, amount)
      account.stock.set(Number(type), amount, now)
    }
  }
}
