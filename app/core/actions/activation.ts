import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import { isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { ACTION_FRESH_MS, instantOf, isFreshTime } from '../../shared/time.ts'
import type { ObservedClient } from '../observation/observation.ts'
import type { ActionManager } from './actions.ts'

/** What of earlier bot sessions is forgotten, once in each. */
export type HoldReset = 'liveArena'

const PROFILE_DIGEST = join('layouts', 'raid-action-profile.sha256')

/** Sees to it that what earlier bot sessions left behind does not bind a new one. */
export class Activation {
  readonly #manager: ActionManager
  /** The build of the game for which the engine knows how to act; null when it does not say. */
  readonly #digest: string | null

  constructor(manager: ActionManager) {
    this.#manager = manager
    this.#digest = digestIn(join(dirname(manager.options.exe), PROFILE_DIGEST))
  }

  /** Why the engine may not act on this build of the game. */
  buildBlock({ state: { GameAssemblySha256 } }: SnapshotEnvelope): string | null {
    if (!this.#digest || !GameAssemblySha256 || GameAssemblySha256 === this.#digest) return null
    return 'ACTION_BUILD_UNADMITTED: The observed Raid build differs from the deployed action profile.'
  }

  /** To be asked with every read of a started account: each part waits until the game shows that it can be done. */
  prepare(client: ObservedClient, accountId: number): void {
    const { accounts } = this.#manager
    const { pid } = client
    const snapshot = okSnapshot(client.result)
    if (!snapshot || !this.#isReady(client, accountId, snapshot)) return
    const { holdResets } = accounts.of(accountId)
    if (!holdResets.has('liveArena') && this.#resetLiveArena(pid, snapshot)) holdResets.add('liveArena')
  }

  /** Ends what the Live Arena holds for an account that is stopped. */
  clearLiveArenaHolds(accountId: number, pid: number): void {
    const { store, now, options } = this.#manager
    const { liveArena } = options
    if (!liveArena) return
    const snapshot = okSnapshot(store.clients.get(pid)?.result ?? null)
    try {
      if (snapshot?.state.Account?.AccountId === accountId) liveArena.resetHolds(snapshot, { force: true })
      else liveArena.clearAccountHolds(accountId, now())
    } catch (error) {
      this.#tellFailure(pid, error)
    }
  }

  #isReady({ pid, sessionId, phase }: ObservedClient, accountId: number, snapshot: SnapshotEnvelope): boolean {
    const { accounts, reads, now, options } = this.#manager
    const { state } = snapshot
    const isReadable = isValidated(state) && state.ViewsError === null && state.Views !== null
    return (
      !options.demo &&
      phase === 'attached' &&
      accounts.of(accountId).activatedAt !== null &&
      accounts.isEnabled(accountId, pid, sessionId) &&
      !this.#manager.isBusy(pid, accountId) &&
      !reads.isRestartPending(accountId, snapshot) &&
      isReadable &&
      snapshot.pid === pid &&
      state.Account?.AccountId === accountId &&
      !Number.isNaN(instantOf(state.StartedUtc)) &&
      isFreshTime(snapshot.captured_utc, now(), ACTION_FRESH_MS)
    )
  }

  /** False when it must be tried again. */
  #resetLiveArena(pid: number, snapshot: SnapshotEnvelope): boolean {
    try {
      return this.#manager.options.liveArena?.resetHolds(snapshot, { force: false }) ?? true
    } catch (error) {
      this.#tellFailure(pid, error)
      return false
    }
  }

  #tellFailure(pid: number, error: unknown): void {
    this.#manager.tell(pid, 'error', `LIVE_ARENA_HOLD_RESET_FAILED: ${messageOf(error)}`)
  }
}

function digestIn(file: string): string | null {
  try {
    const digest = readFileSync(file, 'utf8').trim()
    return /^[0-9a-f]{64}$/.test(digest) ? digest : null
  } catch {
    // An engine without one acts on every build.
    return null
  }
}
