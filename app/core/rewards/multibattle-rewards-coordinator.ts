import type { ActionRun } from '../../shared/action-runs.ts'
import { POPUP_CLEANUP_OVERLAYS, RECOVERY_OVERLAYS } from '../../shared/navigation-views.ts'
import { findLine, readOnce } from '../../shared/read-once.ts'
import { resource } from '../../shared/resources.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import { instantOf, isFreshTime } from '../../shared/time.ts'
import { liveArenaMatchViews } from '../live-arena/live-arena-readiness.ts'
import { mayKeepReport, showsBattleOrResult } from '../reconciliation/game-reports.ts'
import {
  type HandoffEntry,
  liveClientContradictsHandoff,
  pendingBackgroundHandoff,
  pickupReport,
} from '../runs/background-runs.ts'
import {
  attemptTime,
  type Client,
  DEFERRED_REPEAT_MS,
  type ReadClient,
  type RewardCheckRequest,
  type Runs,
  readClient,
  SETTLED_REPEAT_MS,
} from './reward-checks.ts'

const ACTION = 'multibattle-rewards'

const BLOCKING_SCREENS: ReadonlySet<string> = new Set([
  ...liveArenaMatchViews,
  ...POPUP_CLEANUP_OVERLAYS,
  ...RECOVERY_OVERLAYS,
  'GachaChestOverlayContext',
  'Loyalty90DOverlayContext',
  'AllianceMembershipOffers',
])
const REPORT_SCREENS = [
  'BackgroundBattleStatusOverlayContext',
  'BackgroundBattleRewardListOverlayContext',
  'BackgroundBattleFinishedNotificationsContext',
]

/**
 * Collects what battles in the background brought, since other work waits for that. There is no setting for it: the
 * engine itself looks whether there is a report; here it is decided when a look is worth it.
 */
export class MultibattleRewardsCoordinator {
  /** What each client showed when it was last looked at. */
  #looks = new WeakMap<Client, string>()

  rewardsRequest(client: Client, runs: Runs, now: number): RewardCheckRequest | null {
    const read = readClient(client, now)
    if (!read || isBlocked(read)) return null
    const { accountId, pid } = read.identity
    if (runs.some(run => run.status === 'running' && (run.accountId === accountId || run.pid === pid))) return null
    const pickups = pickupsOf(runs, accountId)
    if (pickups.last && isWaiting(pickups.last, pickups.hasNewBlocker, read, now)) return null

    const handoff = pendingBackgroundHandoff(runs, accountId)
    const shown = fingerprint(read, handoff)
    const wasLookedAt = this.#looks.get(client) === shown
    const slot = read.account.DoomTower.Background
    const hasReason =
      pickups.isNeeded || mayKeepReport(slot) || REPORT_SCREENS.some(screen => read.screens.includes(screen))
    if (slot?.StateId === 1 || !(hasReason || handoff)) {
      if (!wasLookedAt) this.#looks.delete(client)
      return null
    }
    // With nothing but the handoff to go by, one look that finds nothing is enough until the game shows something else.
    const foundNothing = handoff && pickups.index > handoff.index && pickups.last && pickupReport(pickups.last).isIdle
    const isFutile = foundNothing && liveClientContradictsHandoff(handoff, read.snapshot, runs, accountId)
    if (!hasReason && isFutile && wasLookedAt) return null
    this.#looks.set(client, shown)
    return { ...read.identity, action: ACTION }
  }

  /** Every client is worth another look. */
  clearNoOpProbes(): void {
    this.#looks = new WeakMap()
  }
}

function isBlocked({ snapshot: { state }, screens }: ReadClient): boolean {
  // The settings of automatic battles lie over other screens without being in front of them.
  const coversAll = state.Views?.some(
    ({ ContextClass, Visibility }) => ContextClass === 'AutoBattleSettingsOverlayContext' && Visibility === 1,
  )
  const isPopup = (screen: string) => BLOCKING_SCREENS.has(screen) || screen.endsWith('OfferOverlayContext')
  return coversAll || showsBattleOrResult(state) || screens.some(isPopup)
}

interface Pickups {
  last: Readonly<ActionRun> | undefined
  index: number
  /** A run was turned away since the last look. */
  hasNewBlocker: boolean
  /** A run was turned away and nothing was collected since, or the last look found a battle still going on. */
  isNeeded: boolean
}

function pickupsOf(runs: Runs, accountId: number): Pickups {
  const isPickup = (run: Readonly<ActionRun>) => run.accountId === accountId && run.action === ACTION
  const index = runs.findLastIndex(isPickup)
  const blocker = runs.findLastIndex(run => run.accountId === accountId && wasTurnedAway(run))
  const last = runs[index]
  const lastSuccess = runs.findLast(run => isPickup(run) && run.status === 'succeeded')
  const hasNewBlocker = blocker > index
  const isBlocking = blocker >= 0 && (hasNewBlocker || last?.status !== 'succeeded')
  const isChasing = lastSuccess !== undefined && pickupReport(lastSuccess).isDeferred
  return { last, index, hasNewBlocker, isNeeded: isBlocking || isChasing }
}

function isWaiting(last: Readonly<ActionRun>, hasNewBlocker: boolean, { snapshot }: ReadClient, now: number): boolean {
  const time = attemptTime(last)
  if (last.status === 'uncertain')
    return isFreshTime(time, now, SETTLED_REPEAT_MS) || instantOf(snapshot.captured_utc) <= instantOf(time)
  return !hasNewBlocker && isFreshTime(time, now, DEFERRED_REPEAT_MS)
}

/** Changes with everything that could make another look worth it. */
function fingerprint({ identity, snapshot, account }: ReadClient, handoff: HandoffEntry | null): string {
  const { gem, doomTowerGoldKey, doomTowerSilverKey, fortressKey } = resource
  const balances = [gem, doomTowerGoldKey, doomTowerSilverKey, fortressKey].map(type => resourceAmount(account, type))
  const slot = account.DoomTower.Background
  return JSON.stringify([identity.accountId, snapshot.state.StartedUtc, slot, balances, handoff?.runId])
}

/** Whether a result in the background kept a campaign run from starting. */
function blockedByBackgroundResult(run: Readonly<ActionRun>): boolean {
  return run.action === 'campaign-daily' && run.exitCode === 3 && refusals(run).campaign
}

function wasTurnedAway(run: Readonly<ActionRun>): boolean {
  if (blockedByBackgroundResult(run)) return true
  if (run.status !== 'uncertain') return false
  return run.action === 'campaign-daily' ? refusals(run).unowned : towerWork.has(run.action) && refusals(run).tower
}

const towerWork: ReadonlySet<string> = new Set(['doom-tower-block', 'doom-tower-progression', 'doom-tower-silver'])

const campaignPending = /^CAMPAIGN_BACKGROUND_PENDING: a background result still needs pickup\./m
const campaignUnowned = /^NAV_PRECONDITION_UNMET: An unowned background run\/results block campaign work$/m
const towerUncollected =
  /^NAV_PRECONDITION_UNMET: (?:DOOM_TOWER_[A-Z_]+: )?An uncollected background report exists; reconcile it before (?:Doom Tower work|starting a block)$/m

const refusals = readOnce(output => ({
  campaign: findLine(output, 'CAMPAIGN_BACKGROUND_PENDING', campaignPending) !== null,
  unowned: findLine(output, 'An unowned background run', campaignUnowned) !== null,
  tower: findLine(output, 'An uncollected background report', towerUncollected) !== null,
}))
