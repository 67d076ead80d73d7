import { readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { ACTION_FRESH_MS, isFreshTime } from '../../shared/time.ts'
import type { LiveArenaRuntime } from '../live-arena/live-arena-runtime.ts'
import { liveArenaForeground } from '../live-arena/live-arena-screens.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import { pendingBackgroundLeg, showsBattleOrResult, validReconcileViews } from '../reconciliation/game-reports.ts'
import type { ActionJournal } from '../runs/action-journal.ts'
import type { AccountControls } from './account-control.ts'
import type { ActionHosts } from './action-hosts.ts'
import { clearEngineHolds, type HoldPhases } from './engine-holds.ts'
import type { PriorityReads } from './priority-reads.ts'

const PROFILE_DIGEST = join('layouts', 'raid-action-profile.sha256')

interface AccountBlock {
  /** Its earlier runs are unknown, or the engine may not act on this build of the game. */
  kind: 'journal' | 'build'
  reason: string
}

interface ActivationOptions {
  demo: boolean
  exe: string
  profile: string
  store: ObservationStore
  journal: ActionJournal
  accounts: AccountControls
  hosts: ActionHosts
  reads: PriorityReads
  /** Null in demo mode. */
  liveArena: Pick<LiveArenaRuntime, 'resetHolds' | 'clearAccountHolds'> | null
  isBusy(pid: number, accountId: number): boolean
  now: () => number
}

/** Sees to it that what earlier bot sessions left behind does not bind a new one. */
export class Activation {
  readonly #options: ActivationOptions
  /** The build of the game for which the engine knows how to act; null when it does not say. */
  readonly #digest: string | null

  constructor(options: ActivationOptions) {
    this.#options = options
    this.#digest = digestIn(join(dirname(options.exe), PROFILE_DIGEST))
  }

  /** Why nothing at all may be sent to the account that the game shows; null when something may. */
  block({ state: { Account, GameAssemblySha256 } }: SnapshotEnvelope): AccountBlock | null {
    const damage = this.#options.journal.damageOf(Account?.AccountId ?? 0)
    if (damage) return { kind: 'journal', reason: `ACTION_JOURNAL_HELD: ${damage}` }
    if (!this.#digest || !GameAssemblySha256 || GameAssemblySha256 === this.#digest) return null
    const reason = 'ACTION_BUILD_UNADMITTED: The observed Raid build differs from the deployed action profile.'
    return { kind: 'build', reason }
  }

  /** To be asked with every read of a started account: each part waits until the game shows that it can be done. */
  prepare(client: ObservedClient, accountId: number): void {
    const { accounts, hosts, profile, store } = this.#options
    const { pid } = client
    const snapshot = okSnapshot(client.result)
    if (!snapshot || !this.#isReady(client, accountId, snapshot)) return
    const { holdResets } = accounts.of(accountId)
    if (!holdResets.has('liveArena') && this.#resetLiveArena(pid, snapshot)) holdResets.add('liveArena')
    const due = possiblePhases(snapshot.state).filter(phase => !holdResets.has(phase))
    if (due.length === 0) return
    if (hosts.has(pid)) {
      // It may keep the old records in memory. They are reset when it is gone.
      hosts.stop(pid)
      return
    }
    for (const phase of due) holdResets.add(phase)
    const phases = {
      gameplay: due.includes('gameplay'),
      foregroundIdle: due.includes('foregroundIdle'),
      backgroundIdle: due.includes('backgroundIdle'),
    }
    for (const { file, error } of clearEngineHolds({ profile, accountId, ...phases }))
      store.tell(pid, 'error', `ENGINE_HOLD_RESET_FAILED: ${basename(file)}: ${error}`)
  }

  /** Ends what the Live Arena holds for an account that is stopped. */
  clearLiveArenaHolds(accountId: number, pid: number): void {
    const { store, now, liveArena } = this.#options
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
    const { demo, accounts, reads, isBusy, now } = this.#options
    return (
      !demo &&
      phase === 'attached' &&
      accounts.of(accountId).activatedAt !== null &&
      accounts.isEnabled(accountId, pid, sessionId) &&
      !isBusy(pid, accountId) &&
      !reads.isRestartPending(accountId, snapshot) &&
      snapshot.pid === pid &&
      validReconcileViews(accountId, snapshot) !== null &&
      isFreshTime(snapshot.captured_utc, now(), ACTION_FRESH_MS)
    )
  }

  /** False when it must be tried again. */
  #resetLiveArena(pid: number, snapshot: SnapshotEnvelope): boolean {
    try {
      return this.#options.liveArena?.resetHolds(snapshot, { force: false }) ?? true
    } catch (error) {
      this.#tellFailure(pid, error)
      return false
    }
  }

  #tellFailure(pid: number, error: unknown): void {
    const message = `LIVE_ARENA_HOLD_RESET_FAILED: ${messageOf(error)}`
    this.#options.store.tellNew(pid, 'error', 'Live Arena', message)
  }
}

/** What the game allows to be forgotten now. */
function possiblePhases(state: SnapshotState): (keyof HoldPhases)[] {
  if (showsBattleOrResult(state) || liveArenaForeground(state)) return ['gameplay']
  const tower = state.Account?.DoomTower
  const isBackgroundIdle = tower?.Background ? !pendingBackgroundLeg(tower.Background) : tower?.Error === null
  return isBackgroundIdle ? ['gameplay', 'foregroundIdle', 'backgroundIdle'] : ['gameplay', 'foregroundIdle']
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
