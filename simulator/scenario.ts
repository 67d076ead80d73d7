import { readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import type { ActionName } from '../app/shared/actions.ts'
import type { LiveArenaStepName } from '../app/shared/live-arena-step.ts'
import type { CodedMessage } from '../app/shared/observation.ts'
import { isRecord } from '../app/shared/shape.ts'
import type { Account } from './game/account.ts'

/**
 * What happens in the simulated game from outside: which clients run, who is logged in and which answers go wrong.
 * It is a JSON file that may change at any time; the next question to the game is answered by what it says then.
 */
export interface Scenario {
  /** The running game clients by process id. One that is taken out has ended. */
  clients: Record<string, ScenarioClient>
  /** The game's accounts by account id. */
  accounts: Record<string, ScenarioAccount>
  /** Departures of what belongs to no client: `tasklist`. */
  answers?: Record<string, Departure>
  /** How long each step of an action takes, in ms; 20 unless given. */
  stepMs?: number
  /** By how many milliseconds the game's time is ahead of this machine's. */
  aheadMs?: number
  /** The game's time, which then stands still until another one is written here. */
  time?: number
  /** By how many milliseconds the clock of the player's machine is ahead of the game's: reads bear its time. */
  clockErrorMs?: number
  /** What goes wrong with actions, under names of your own. Each happens once, to the next run that it fits. */
  faults?: Record<string, ActionFault>
}

export interface ScenarioClient {
  /** The account that is logged in; none at the login screen. */
  account?: number
  /** Start of the process; another time is another process behind the same id. */
  startedUtc?: string
  /** The screens that open when this is written, by their context classes; the player goes on from there. */
  screens?: string[]
  /**
   * Departures by name: `observe` and `attach`, the observer's legs (`state`, `roster`, ...) and the engine's commands
   * without their dashes (`terminate-raid`, ...).
   */
  answers?: Record<string, Departure>
}

interface ScenarioAccount {
  name: string
  level: number
  /** A lively account is being played by its owner; a quiet one only grows with time. */
  pace?: 'lively' | 'quiet'
  /** How many champions it owns. */
  champions?: number
  /** Amounts by resource type id; each is set when it is written here, and then lives on. */
  stock?: Record<string, number>
  /** What it has come to when the game first hears of it; chance decides on the rest. */
  begins?: Patch<Pick<Account, 'inbox' | 'demonLord' | 'doomTower'>>
  /** Types of the Advanced quests that it has every day; those of the weekday unless given. */
  advancedQuests?: number[]
}

/** Where one answer departs from what the game would say. */
export interface Departure {
  /** It comes so many milliseconds late. */
  afterMs?: number
  /** Nothing comes at all, until the asking side gives up. */
  never?: boolean

  /** A program prints this in its own answer's place; without `exit` it then stays until it is killed. */
  prints?: string
  complains?: string
  /** Its exit code; a running observer ends with it too. */
  exit?: number

  /** The status code of a leg's reply, 200 unless given. */
  status?: number
  /** The body of a leg's reply: JSON, or a text that is sent as it is. */
  body?: unknown
  /** Single values in the leg's own body, by their paths: `{"state.Account.Level": "high"}`. */
  set?: Record<string, unknown>
  /** The connection breaks in the middle of the body. */
  breaks?: boolean
}

/**
 * How one run of an action goes wrong. A run that ends with code 2 or 3 does nothing to the account; any other does
 * what it should, unless `effect` says otherwise.
 */
export interface ActionFault {
  /** Fits only this action, only this account, only this step of the Live Arena; any unless given. */
  action?: ActionName
  account?: number
  step?: LiveArenaStepName
  /** It happens to each run that no other fault fits, not only to the next one. */
  isUsual?: true

  /**
   * `none`: nothing changes. `cost`: the price is paid, and that is all. `late`: everything changes some time after
   * the report. `elsewhere`: it all happens to the account after this one.
   */
  effect?: 'none' | 'cost' | 'late' | 'elsewhere'
  /**
   * How late the effect shows; a second unless given. This may still be changed meanwhile, and it shows at once when
   * the fault is taken out of the scenario.
   */
  effectAfterMs?: number
  /** How late the price shows; with the rest of the effect unless given. This may be changed, too. */
  costAfterMs?: number
  /** The engine is killed so many milliseconds after the run has begun. */
  diesAfterMs?: number
  /** The game client ends as soon as the run has begun. */
  losesClient?: boolean

  /** The report comes so many milliseconds late. This, too, may be changed meanwhile. */
  afterMs?: number
  /** The engine reports this error in place of its result, with code 1 unless `exit` is given. */
  error?: CodedMessage
  /** It could not get hold of the client: a refusal with code 3. */
  channel?: CodedMessage
  /** Lines that the engine prints before its report. */
  prints?: string
  /** Its exit code; a host reports any text in the number's place. */
  exit?: number | string
  /**
   * `never`: it hangs until it is killed. `dies`: it is killed before it reports. `half`: its last line breaks off, and
   * it ends. `twice`: it reports twice.
   */
  report?: 'never' | 'dies' | 'half' | 'twice'
}

/** What a leg is to reply comes whole, for in it null is a value like any other. */
const REPLIES = ['body', 'set']

/** A change of a scenario: what is not named stays, what is null goes, except that a null `body` is sent as null. */
export type Patch<T> = unknown extends T ? T : { [K in keyof T]?: Patch<T[K]> | null }

export function patched<T extends object>(value: T, patch: Patch<T>): T {
  const result = { ...value } as Record<string, unknown>
  for (const [name, change] of Object.entries(patch)) {
    const before = result[name]
    if (change === null && name !== 'body') delete result[name]
    else if (isRecord(change) && !REPLIES.includes(name)) result[name] = patched(isRecord(before) ? before : {}, change)
    else result[name] = change
  }
  return result as T
}

/** The game never finds half a file. */
export function writeScenario(file: string, scenario: Scenario): void {
  writeFileSync(`${file}.tmp`, JSON.stringify(scenario, null, 2))
  renameSync(`${file}.tmp`, file)
}

/** Follows a scenario file; what it says holds from the next question on. */
export class ScenarioFile {
  readonly #file: string
  readonly #onBroken: (reason: string) => void
  #fingerprint = ''
  #scenario: Scenario = { clients: {}, accounts: {} }

  constructor(file: string, onBroken: (reason: string) => void) {
    this.#file = file
    this.#onBroken = onBroken
  }

  /** The same object for as long as the file stays the same. A file that cannot be read changes nothing. */
  current(): Scenario {
    try {
      const { mtimeNs, size, ino } = statSync(this.#file, { bigint: true })
      const fingerprint = `${mtimeNs}:${size}:${ino}`
      if (fingerprint !== this.#fingerprint) {
        this.#fingerprint = fingerprint
        this.#scenario = JSON.parse(readFileSync(this.#file, 'utf8'))
      }
    } catch (error) {
      this.#onBroken((error as Error).message)
    }
    return this.#scenario
  }
}
