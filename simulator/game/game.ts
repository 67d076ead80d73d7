import type { Departure, Scenario, ScenarioClient } from '../scenario.ts'
import { type Account, createAccount, liveUntil } from './account.ts'
import { stamp } from './clock.ts'

/** One running game client. */
export interface Client {
  readonly pid: number
  readonly startedUtc: string
  readonly account: Account | null
  /** Context classes of the open screens. */
  readonly screens: string[]
}

const HOME = ['VillageContext', 'VillageHUDContext']

/** The whole simulated game: its accounts, which live on, and the clients that run now. */
export class Game {
  readonly #readScenario: () => Scenario
  readonly #now: () => number
  readonly #accounts = new Map<number, Account>()
  /** Start times by process id, for clients whose start the scenario leaves open. */
  readonly #starts = new Map<number, string>()
  /** Processes that were ended from inside the game: `<pid>:<start>`. */
  readonly #ended = new Set<string>()
  /** The amounts that the scenario has set, as it wrote them. */
  readonly #stocked = new Map<string, number>()

  constructor(readScenario: () => Scenario, now: () => number = Date.now) {
    this.#readScenario = readScenario
    this.#now = now
  }

  now(): number {
    return this.#now()
  }

  /** How an answer departs now from what the game would say; `pid` is null for what belongs to no client. */
  departure(name: string, pid: number | null): Departure {
    const { answers, clients } = this.#readScenario()
    return (pid === null ? answers : clients[pid]?.answers)?.[name] ?? {}
  }

  /** The running clients, in the scenario's order. */
  clients(): Client[] {
    const { clients } = this.#readScenario()
    for (const pid of this.#starts.keys()) if (!(pid in clients)) this.#starts.delete(pid)
    return Object.entries(clients).flatMap(([pid, says]) => this.#clientOf(Number(pid), says) ?? [])
  }

  client(pid: number): Client | null {
    const says = this.#readScenario().clients[pid]
    return says ? this.#clientOf(pid, says) : null
  }

  #clientOf(pid: number, says: ScenarioClient): Client | null {
    const startedUtc = says.startedUtc ?? this.#startOf(pid)
    if (this.#ended.has(`${pid}:${startedUtc}`)) return null
    return {
      pid,
      startedUtc,
      account: says.account === undefined ? null : this.account(says.account),
      screens: says.screens ?? HOME,
    }
  }

  /** A client whose start is left open starts when it first shows. */
  #startOf(pid: number): string {
    let start = this.#starts.get(pid)
    if (!start) {
      start = stamp(this.#now())
      this.#starts.set(pid, start)
    }
    return start
  }

  /** An account as it stands now; null for one that the game does not know. */
  account(id: number): Account | null {
    const scenario = this.#readScenario()
    const said = scenario.accounts[id]
    if (!said) return null
    const now = this.#now()
    const traits = { ...said, isLively: said.pace === 'lively', champions: said.champions ?? 600 }
    const account = this.#accounts.get(id) ?? createAccount(id, traits, now)
    this.#accounts.set(id, account)
    account.name = said.name
    account.level = said.level
    account.isLively = traits.isLively
    liveUntil(account, now)
    this.#applyStock(account, said.stock ?? {}, now)
    return account
  }

  #applyStock(account: Account, stock: Record<string, number>, now: number): void {
    for (const [type, amount] of Object.entries(stock)) {
      const key = `${account.id}:${type}`
      if (this.#stocked.get(key) === amount) continue
      this.#stocked.set(key, amount)
      account.stock.set(Number(type), amount, now)
    }
  }

  end({ pid, startedUtc }: Client): void {
    this.#ended.add(`${pid}:${startedUtc}`)
  }
}
