import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { messageOf } from '../../shared/message-of.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import { instantOf } from '../../shared/time.ts'
import type { LiveArenaRuntime } from '../live-arena/live-arena-runtime.ts'
import { liveArenaForeground } from '../live-arena/live-arena-screens.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import { MultibattleRewardsCoordinator } from '../rewards/multibattle-rewards-coordinator.ts'
import { OfferCleanup } from '../rewards/offer-cleanup.ts'
import { safeCandidate } from '../rewards/reward-checks.ts'
import type { ActionJournal } from '../runs/action-journal.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { AccountControls } from './account-control.ts'
import type { UncertaintyHolds } from './uncertainty-holds.ts'

const names: { [A in ActionName]?: string } = {
  'close-offers': 'Popup cleanup',
  'multibattle-rewards': 'Multibattle cleanup',
  'post-fight-gear-sell': 'Post-fight gear',
}

interface PendingPickupsOptions {
  store: ObservationStore
  journal: ActionJournal
  accounts: AccountControls
  holds: UncertaintyHolds
  settings: Pick<SettingsStores, 'gearSell'>
  liveArena: Pick<LiveArenaRuntime, 'awaitsSearch'> | null
  /** The account's client, when a command could be sent to it now. */
  freeClient(accountId: number, pid: number): ObservedClient | null
  start(request: ActionRequest): ActionRun
  now: () => number
}

/** Small work that takes the account's next turn, before anything that was asked for. */
export class PendingPickups {
  readonly #options: PendingPickupsOptions
  readonly #offers = new OfferCleanup()
  readonly #battles = new MultibattleRewardsCoordinator()

  constructor(options: PendingPickupsOptions) {
    this.#options = options
  }

  /** True when such work was started now. */
  collect(accountId: number, pid: number): boolean {
    const { journal, liveArena, freeClient } = this.#options
    const client = freeClient(accountId, pid)
    // It would leave the lobby in which the game is late to show a search for an opponent.
    if (!client || liveArena?.awaitsSearch(accountId)) return false
    const now = this.#options.now()
    const runs = journal.sessionRunsOf(accountId)
    const request = this.#offers.request(client, runs, now) ?? this.#battles.rewardsRequest(client, runs, now)
    return request ? this.#start(request) !== null : this.#visitGear(client, accountId)
  }

  /** In a new bot session every look is worth it again. */
  forget(): void {
    this.#battles.clearNoOpProbes()
  }

  /** Looks at the gear that a fight dropped. */
  #visitGear(client: ObservedClient, accountId: number): boolean {
    const { accounts, settings } = this.#options
    const { pid, sessionId } = client
    const control = accounts.of(accountId)
    const { gearVisit: visit } = control
    if (!visit) return false
    const isWanted = settings.gearSell.isEnabledWithValidFile(accountId)
    if (visit.pid !== pid || visit.sessionId !== sessionId || !isWanted) {
      control.gearVisit = null
      return false
    }
    if (visit.runId !== null || !this.#showsGear(client, visit) || this.#isHeld(accountId)) return false
    const run = this.#start({ pid, sessionId, accountId, action: 'post-fight-gear-sell' })
    if (run) control.gearVisit = run.status === 'running' ? { ...visit, runId: run.id } : null
    return run !== null
  }

  #showsGear(client: ObservedClient, { after, checkAt }: { after: number; checkAt: number }): boolean {
    const now = this.#options.now()
    const snapshot = okSnapshot(client.result)
    if (!snapshot || now < checkAt || instantOf(snapshot.captured_utc) <= after) return false
    return safeCandidate(client, now) && !liveArenaForeground(snapshot.state)
  }

  #isHeld(accountId: number): boolean {
    return this.#options.holds.rows(accountId).some(({ action }) => action === 'post-fight-gear-sell')
  }

  /** Null when it was refused; every later read will ask again. */
  #start(request: ActionRequest): ActionRun | null {
    const { store, start } = this.#options
    const { pid, action } = request
    try {
      const run = start(request)
      store.tellNew(pid, 'change', action, null)
      return run
    } catch (error) {
      store.tellNew(pid, 'change', action, `${names[action]} was not started: ${messageOf(error)}`)
      return null
    }
  }
}
