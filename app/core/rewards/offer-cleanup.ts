import { POPUP_CLEANUP_OVERLAYS } from '../../shared/navigation-views.ts'
import { activeScreens, okSnapshot } from '../../shared/snapshot/reading.ts'
import { instantOf, isFreshTime } from '../../shared/time.ts'
import { retryDelay } from '../runs/retry-delay.ts'
import { attemptTime, type Client, type RewardCheckRequest, type Runs, sharedPopupRequest } from './reward-checks.ts'

/** Closes the offers over the Bastion. Those that stay are tried less and less often. */
export class OfferCleanup {
  /** What each client shows of them, and since when. */
  readonly #offers = new WeakMap<Client, { shown: string; since: number }>()

  request(client: Client, runs: Runs, now: number): RewardCheckRequest | null {
    const since = this.#unchangedSince(client, now)
    const request = sharedPopupRequest(client, runs, now)
    const tries = runs.filter(run => run.action === 'close-offers' && instantOf(run.startedAt) >= since)
    const last = tries.at(-1)
    const isWaiting = last !== undefined && isFreshTime(attemptTime(last), now, retryDelay(tries.length - 1))
    return isWaiting ? null : request
  }

  #unchangedSince(client: Client, now: number): number {
    const state = okSnapshot(client.result)?.state
    const screens = state ? activeScreens(state) : []
    const shown = screens
      .filter(screen => POPUP_CLEANUP_OVERLAYS.has(screen))
      .sort()
      .join()
    const known = this.#offers.get(client)
    if (known?.shown === shown) return known.since
    this.#offers.set(client, { shown, since: now })
    return now
  }
}
