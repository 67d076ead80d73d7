import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import type { EngineRequest } from '../../../simulator/actions/engine-request.ts'
import type { ActionFault } from '../../../simulator/scenario.ts'
import { startTestGame, type TestGame } from '../../../simulator/test-game.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { HOUR_MS, MINUTE_MS, stamp } from '../../shared/time.ts'
import { copyProfile, newProfile, openTestCore, type TestCore, TestTime } from '../host/test-core.ts'
import { until } from '../runs/test-runs.ts'
import type { Payment } from './test-payments.ts'

/** An account that pays for one thing. */
export interface Try extends Payment {
  pid: number
  accountId: number
  /** Such commands that have reached the engine. */
  sent: number
  /** The next one that pays is the one that is looked at, or it was sent already. */
  isDue: boolean
  /** That one, and every other that pays after it. */
  paid: number
}

/** What may go wrong with the runs that pay. */
interface Trouble {
  fault?: ActionFault | undefined
  /** How long each run may take; as in use unless given. */
  deadlineMs?: number | undefined
}

/** Accounts that each pay for one thing, side by side in one game. Each payment shows only when a test says so. */
export class PayingAccounts {
  readonly tries: Try[]
  readonly time: TestTime
  core: TestCore
  readonly #game: TestGame
  readonly #trouble: Trouble
  readonly #profiles = [newProfile()]
  /** No run that pays ends yet. */
  #areHeld = true
  /** So many lines of the game's log are known. */
  #heard = 0

  static async open(payments: readonly Payment[], time: number, trouble: Trouble): Promise<PayingAccounts> {
    const tries = payments.map((payment, index) => {
      return { ...payment, pid: 7001 + index, accountId: 70_001 + index, sent: 0, isDue: false, paid: 0 }
    })
    const accounts = tries.map(({ accountId, stock = {}, begins = {}, quests: advancedQuests }) => {
      return [accountId, { stock, begins, ...(advancedQuests && { advancedQuests }) }]
    })
    const clients = tries.flatMap(({ pid, screens }) => (screens ? [[pid, { screens }]] : []))
    const scenario = {
      stepMs: 1,
      time,
      accounts: Object.fromEntries(accounts),
      clients: Object.fromEntries(clients),
    }
    // Among so many, each account has a champion whom the Tavern can raise.
    const game = await startTestGame({ clients: tries.length, champions: 200, scenario })
    const play = new PayingAccounts(tries, game, new TestTime(game, time), trouble)
    await play.#findClients()
    const { settings } = play.core
    for (const { accountId, save } of tries) {
      const { order } = settings.runOrder.settings(accountId)
      settings.runOrder.save(accountId, { order, enabled: { 'Demon Lord': false } })
      save(settings, accountId)
    }
    return play
  }

  private constructor(tries: Try[], game: TestGame, time: TestTime, trouble: Trouble) {
    this.tries = tries
    this.time = time
    this.#game = game
    this.#trouble = trouble
    this.core = this.#openCore()
  }

  /** Until each account has paid, and no engine has reported it. */
  async pay(): Promise<void> {
    this.#spoil()
    this.#startAccounts()
    for (const { pid, action, routineAction } of this.tries)
      if (routineAction) this.core.manager.start({ ...this.core.identity(pid), action })
    const left = () => this.tries.filter(({ paid }) => paid === 0)
    for (let seconds = 0; left().length > 0; seconds++) {
      assert.ok(seconds < 30, `never paid: ${left().map(({ what }) => what)}`)
      await this.look(1000, left())
      this.#spoil()
    }
  }

  /** The next run of each account shows late, and is not reported before it is let. */
  #spoil(): void {
    const due = this.tries.filter(({ isDue, sent, before = 0 }) => !isDue && sent === before)
    if (due.length === 0) return
    const faults = due.map(one => {
      one.isDue = true
      const { pid, accountId: account, action, step } = one
      const late = { effect: 'late', effectAfterMs: HOUR_MS, costAfterMs: HOUR_MS, afterMs: HOUR_MS }
      return [pid, { account, action, ...(step && { step }), ...late, ...this.#trouble.fault }]
    })
    this.#game.change({ faults: Object.fromEntries(faults) })
  }

  async letEnd(): Promise<void> {
    this.#areHeld = false
    this.#game.change({ faults: Object.fromEntries(this.tries.map(({ pid }) => [pid, { afterMs: 0 }])) })
    await this.#rest()
  }

  /** Reads the clients after so much time, and waits until everything has ended that was started then. */
  async look(afterMs = 1000, tries = this.tries): Promise<void> {
    this.time.pass(afterMs)
    await this.core.look(tries.map(({ pid }) => pid))
    await this.#rest()
  }

  /** The game takes what was paid; what that has brought shows later. */
  showPrices(): void {
    this.#game.change({ faults: Object.fromEntries(this.tries.map(({ pid }) => [pid, { costAfterMs: 0 }])) })
  }

  show(): void {
    this.#game.change({ faults: null })
  }

  forAll(act: (identity: AccountIdentity) => void): void {
    for (const { pid } of this.tries) act(this.core.identity(pid))
  }

  async restartAccounts(): Promise<void> {
    this.#areHeld = false
    this.forAll(identity => this.core.manager.bot.setAccountRunning(identity, false))
    await this.#rest()
    this.#startAccounts()
  }

  /** Another core finds what the last one left: all that it could write down at its end, or what was there when it was killed. */
  async openAnotherCore({ isKilled }: { isKilled: boolean }): Promise<void> {
    this.#areHeld = false
    const last = this.core
    if (!isKilled) last.stop()
    this.#profiles.push(copyProfile(this.#profiles.at(-1) as string))
    if (isKilled) last.stop()
    this.core = this.#openCore()
    await this.#findClients()
    this.#startAccounts()
  }

  async restartGames(): Promise<void> {
    const anew = { startedUtc: stamp(this.time.now()) }
    this.#game.change({ clients: Object.fromEntries(this.tries.map(({ pid }) => [pid, anew])) })
    await this.#findClients()
    await this.#rest()
    this.#startAccounts()
  }

  /** Until each of these goes on with such work. The answer names those that do not, and why. */
  async goOn(tries: readonly Try[], readEveryMs = 1000): Promise<string[]> {
    const sent = new Map(tries.map(one => [one, one.sent]))
    const end = this.time.now() + 20 * MINUTE_MS
    let left = [...tries]
    for (
      let ms = readEveryMs;
      left.length > 0 && this.time.now() < end;
      ms = Math.max(readEveryMs, Math.min(2 * ms, 16_000))
    ) {
      await this.look(ms, left)
      left = left.filter(one => one.sent === sent.get(one))
    }
    return left.map(({ pid, what, action }) => {
      const { selection } = this.core.routine.status(this.core.identity(pid))
      const row = selection?.skipped.find(one => one.action === action) ?? selection
      return `${what}: ${row?.cause}`
    })
  }

  async stop(): Promise<void> {
    this.core.stop()
    await this.#game.stop()
    for (const profile of this.#profiles) rmSync(profile, { recursive: true, maxRetries: 10 })
  }

  #openCore(): TestCore {
    const profile = this.#profiles.at(-1) as string
    const { deadlineMs } = this.#trouble
    return openTestCore({ game: this.#game, time: this.time, profile, deadlineMs })
  }

  #findClients(): Promise<void> {
    return this.core.find(this.tries.map(({ pid }) => pid))
  }

  #startAccounts(): void {
    this.forAll(identity => this.core.manager.bot.setAccountRunning(identity, true))
  }

  /** Until nothing runs but payments whose end is held back. */
  async #rest(): Promise<void> {
    const { manager } = this.core
    await until(() => {
      this.#hear()
      const held = this.#areHeld ? this.tries.filter(({ paid }) => paid > 0).map(({ accountId }) => accountId) : []
      const running = manager.journal.runs.filter(
        ({ status, accountId }) => status === 'running' && !held.includes(accountId),
      )
      return running.length === 0 && manager.processes.count === 0
    })
  }

  #hear(): void {
    const log = this.#game.log()
    for (const { event, pid, text = '' } of log.slice(this.#heard)) {
      const one = event === 'action' && this.tries.find(one => one.pid === pid)
      if (one) this.#note(one, JSON.parse(text))
    }
    this.#heard = log.length
  }

  #note(one: Try, { action, accessoryUpgrade, liveArenaAction }: EngineRequest): void {
    if (![one.action, one.routineAction].includes(action) || accessoryUpgrade !== one.accessoryUpgrade) return
    one.sent++
    if (one.isDue && (!one.step || liveArenaAction?.step === one.step)) one.paid++
  }
}
