import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { ActionName } from '../../app/shared/actions.ts'
import { type Account, findGear } from '../game/account.ts'
import { BASTION, type Client, type Game } from '../game/game.ts'
import type { StandIn } from '../stand-in.ts'
import type { EngineRequest } from './engine-request.ts'
import { Ledger } from './ledger.ts'

/** A battle takes so many times as long as a click. */
export const BATTLE_STEPS = 5

/** What stays open after a battle until somebody closes it, as the engine does. */
const RESULTS: Partial<Record<ActionName, string>> = {
  'classic-arena-farm': 'BattleFinishArenaDialogContext',
  'tag-arena-farm': 'BattleFinishArena3x3DialogContext',
  'demon-lord-daily': 'QuickBattleFinishAllianceBossOverlayContext',
  'doom-tower-progression': 'BattleFinishDoomTowerDialogContext',
  'doom-tower-secret-room': 'BattleFinishDoomTowerDialogContext',
  'cursed-city-daily': 'BattleFinishCursedCityDialogContext',
  'faction-wars-daily': 'BattleFinishFractionWarsDialogContext',
  'dungeon-replay': 'BattleFinishDungeonDialogContext',
}

/** The action ends without a result, and says why. */
export class ActionFailure extends Error {
  readonly code: string
  readonly exit: number = 1

  constructor(code: string, message: string) {
    super(message)
    this.code = code
  }
}

/** It has provably not touched the game. */
export class NothingDone extends ActionFailure {
  override readonly exit = 3
}

/** The engine process, as far as an action needs it. */
type Engine = Pick<StandIn, 'start' | 'gone' | 'print' | 'die'>

export interface RunFacts {
  game: Game
  client: Client
  /** The account that is played; a copy where a fault keeps the real one from changing. */
  account: Account
  request: EngineRequest
  engine: Engine
}

/** One action at work: what it knows, whom it plays for, and the ways in which it is heard. */
export class Run {
  readonly game: Game
  readonly client: Client
  readonly account: Account
  readonly request: EngineRequest
  readonly #engine: Engine

  constructor({ game, client, account, request, engine }: RunFacts) {
    this.game = game
    this.client = client
    this.account = account
    this.request = request
    this.#engine = engine
  }

  get action(): ActionName {
    return this.request.action
  }

  /** What its outcome line calls it. */
  get outcomeName(): ActionName {
    return this.action === 'multibattle-rewards' ? 'campaign-daily' : this.action
  }

  get now(): number {
    return this.game.now()
  }

  /** The core's names for folders, times and tokens, as the engine was started with them. */
  variable(name: string): string | undefined {
    return this.#engine.start.variables[name]
  }

  /** The token of the bot session that sent the request. */
  get botSession(): string {
    return this.request.botSession ?? this.variable('CORVA_BOT_SESSION') ?? ''
  }

  /** Whether the player wants the account left alone; an action of many battles then ends between two of them. */
  get isPaused(): boolean {
    const folder = this.variable('CORVA_ACTION_PAUSE_DIRECTORY')
    return folder !== undefined && existsSync(join(folder, `pause-${this.botSession}-${this.account.id}`))
  }

  /** A file of the account in a folder that the engine was given; null when it was given none, or is gone itself. */
  file(folder: string, suffix: string): string | null {
    const root = this.variable(folder)
    return root && !this.#engine.gone.aborted ? join(root, `${this.account.id}.${suffix}`) : null
  }

  ledger<T>(folder: string, suffix: string, empty: T): Ledger<T> {
    return new Ledger(() => this.file(folder, suffix), empty)
  }

  /** What the player chose for an area; the defaults when nothing was saved. */
  policy<T extends object>(folder: string, suffix: string, defaults: T): T {
    return { ...defaults, ...this.ledger<Partial<T>>(folder, suffix, {}).read() }
  }

  print(line: string): void {
    if (!this.#engine.gone.aborted) this.#engine.print(line)
  }

  summary(kind: string, facts: object): void {
    this.print(`summary|${JSON.stringify({ kind, ...facts })}`)
  }

  /** Puts so many pieces of gear into the account's storage, and tells the core that somebody may look at them. */
  gainGear(count: number): void {
    const { account } = this
    if (count < 1) return
    for (let left = count; left > 0; left--) account.newGear.push(findGear(account))
    this.print(`desktop-action: gear-reward|${JSON.stringify({ accountId: account.id, count })}`)
  }

  /** Lets the time of so many steps pass. Whoever ends the engine or the client ends the action here. */
  async pass(steps = 1): Promise<void> {
    await wait(steps * this.game.stepTime(), undefined, { signal: this.#engine.gone })
    this.#expectClient()
  }

  /** Closes the result of a battle whose engine did not live to see it. */
  closeResult(): void {
    if (this.client.screens[0] === RESULTS[this.action]) this.client.screens = BASTION
  }

  #expectClient(): void {
    if (this.game.client(this.client.pid) !== this.client) throw new Error('The game client is gone.')
  }

  /** Shows screens on top of the Bastion for as long as the work on them takes. */
  async onScreens<T>(screens: string[], work: () => T | Promise<T>): Promise<T> {
    this.client.screens = [...BASTION, ...screens]
    await this.pass()
    const result = await work()
    this.client.screens = BASTION
    return result
  }

  /**
   * Lets a battle in the foreground take its time; then the engine goes back to where it was. Whoever ends the engine
   * doesn't end the battle: it costs and counts what it would have, and its result stays open.
   */
  async fight(screensAfter = BASTION): Promise<void> {
    this.#engine.gone.throwIfAborted()
    this.client.screens = ['BattleViewContext', 'BattleHUDContext']
    await wait(BATTLE_STEPS * this.game.stepTime())
    this.#expectClient()
    const result = this.#engine.gone.aborted && RESULTS[this.action]
    this.client.screens = result ? [result] : screensAfter
  }
}
