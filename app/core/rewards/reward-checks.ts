import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { POPUP_CLEANUP_OVERLAYS } from '../../shared/navigation-views.ts'
import type { AccountIdentity, ObservedClientView } from '../../shared/observation.ts'
import { readOnce } from '../../shared/read-once.ts'
import { activeScreens, isValidated, okSnapshot, showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import {
  ACTION_FRESH_MS,
  CLOCK_TOLERANCE_MS,
  instantOf,
  isFreshTime,
  lastMidnight,
  MINUTE_MS,
} from '../../shared/time.ts'

export type Client = Pick<ObservedClientView, 'pid' | 'phase' | 'sessionId' | 'result'>
export type Runs = readonly Readonly<ActionRun>[]

export type RewardCheckRequest = Pick<ActionRequest, 'pid' | 'sessionId' | 'accountId' | 'action' | 'sections'>

/** How long an account is left alone after an attempt. */
export const SETTLED_REPEAT_MS = 5 * MINUTE_MS
/** How long after one for which the game had nothing to give yet. */
export const DEFERRED_REPEAT_MS = MINUTE_MS
/** So often the wait doubles while looks find nothing. */
const MOST_DOUBLINGS = 3

/** Beside these screens a client still has nothing to do. */
const ALLOWED_VIEWS: ReadonlySet<string> = new Set([
  'VillageContext',
  'VillageHUDContext',
  'Loyalty90DOverlayContext',
  ...POPUP_CLEANUP_OVERLAYS,
  'AllianceMembershipOffers',
  'BlockingViewContext',
  'TextNotificationsContext',
  'BattleTextNotificationsContext',
  'BattlePassLevelNotificationsContext',
  'RevivalPathLevelNotificationsContext',
  'PrizeNotificationsContext',
  'ConfigurationsNotificationsContext',
  'QuestNotificationsContext',
  'CooperationEventQuestNotificationsContext',
  'RecommendedQuestNotificationsContext',
  'CursedCityQuestNotificationsContext',
  'SuggestionNotificationsContext',
  'TournamentPointsNotificationsContext',
  'TournamentPositionNotificationsContext',
  'HeroSkinNotificationsContext',
  'SoloEventPointsNotificationsContext',
  'CommonInfoNotificationsContext',
  'CooperationEventMultiplierChangeNotificationsContext',
  'AllianceBossElementChangedNotificationsContext',
  'ProgressiveBoostChanceNotificationsContext',
  'SpecialProgramNotificationsContext',
  'CooperationEventEngagementNotificationsContext',
  'FoggyForestQuestNotificationsContext',
  'BackgroundBattleFinishedNotificationsContext',
  'FriendlyBattlesIncomingInviteNotificationsContext',
  'LiveBossBattleIncomingInviteNotificationsContext',
  'ConquestEventQuestNotificationsContext',
  'BackgroundBattleStatusOverlayContext',
  'BackgroundBattleRewardListOverlayContext',
  // Where the way out of a fight ends.
  'ArenaDialogContext',
])

/** A client whose newest read can be acted on. */
export interface ReadClient {
  identity: AccountIdentity
  snapshot: SnapshotEnvelope
  account: SnapshotAccount
  /** What stands in front of the player. */
  screens: string[]
}

export function readClient({ pid, phase, sessionId, result }: Client, now: number): ReadClient | null {
  const snapshot = okSnapshot(result)
  if (phase !== 'attached' || !sessionId || !snapshot) return null
  const { state, captured_utc } = snapshot
  const account = state.Account
  const isReadable = isValidated(state) && state.ViewsError === null && Boolean(state.StartedUtc)
  if (!isReadable || !state.Views || !account?.AccountId) return null
  if (!isFreshTime(captured_utc, now, ACTION_FRESH_MS)) return null
  const screens = activeScreens(state)
  return { identity: { pid, sessionId, accountId: account.AccountId }, snapshot, account, screens }
}

/** Whether the client stands idle at its Bastion. */
export function safeCandidate(client: Client, now: number): boolean {
  return idleClient(client, now) !== null
}

function idleClient(client: Client, now: number): ReadClient | null {
  const read = readClient(client, now)
  if (!read?.screens.every(screen => ALLOWED_VIEWS.has(screen))) return null
  return read.screens.includes('VillageContext') && read.screens.includes('VillageHUDContext') ? read : null
}

/** Every account that stands idle, by the first of its clients; in the order of the clients' pids. */
export function idleAccounts(clients: readonly Client[], now: number): ReadClient[] {
  const accounts = new Map<number, ReadClient>()
  for (const client of clients.toSorted((a, b) => a.pid - b.pid)) {
    const read = idleClient(client, now)
    if (read && !accounts.has(read.identity.accountId)) accounts.set(read.identity.accountId, read)
  }
  return [...accounts.values()]
}

/** Screens in front of the player that neither the rewards nor the caller know; null when there are none. */
export function unknownDialogBlocker(
  client: Client,
  now: number,
  known: ReadonlySet<string> = new Set(),
): { code: 'UNKNOWN_VISIBLE_DIALOG'; contexts: string[] } | null {
  const screens = readClient(client, now)?.screens ?? []
  const unknown = screens.filter(screen => screen && !ALLOWED_VIEWS.has(screen) && !known.has(screen))
  return unknown.length > 0 ? { code: 'UNKNOWN_VISIBLE_DIALOG', contexts: [...new Set(unknown)].sort() } : null
}

/** When a run last had to do with the game. */
export function attemptTime({ finishedAt, startedAt }: Readonly<ActionRun>): string {
  return finishedAt ?? startedAt
}

/** A run from before the clock was set back does not count: nobody would wait for its time to come. */
export function latestTerminal(
  runs: Runs,
  { accountId, action, now }: { accountId: number; action: ActionName; now: number },
): Readonly<ActionRun> | null {
  const isPast = (run: Readonly<ActionRun>) => instantOf(attemptTime(run)) <= now + CLOCK_TOLERANCE_MS
  const ended = runs.filter(
    run => run.accountId === accountId && run.action === action && run.status !== 'running' && isPast(run),
  )
  return ended.reduce<Readonly<ActionRun> | null>(
    (latest, run) => (latest && attemptTime(latest) >= attemptTime(run) ? latest : run),
    null,
  )
}

/** Closes offers, again only once a newer read still shows them. */
export function sharedPopupRequest(client: Client, runs: Runs, now: number): RewardCheckRequest | null {
  const read = idleClient(client, now)
  if (!read || !showsView(read.snapshot.state, POPUP_CLEANUP_OVERLAYS)) return null
  const { identity, snapshot } = read
  const ofSession = runs.filter(run => run.sessionId === identity.sessionId)
  const last = latestTerminal(ofSession, { accountId: identity.accountId, action: 'close-offers', now })
  const isSeenSince = !last || instantOf(snapshot.captured_utc) > instantOf(attemptTime(last))
  const isWaiting = last !== null && isFreshTime(attemptTime(last), now, DEFERRED_REPEAT_MS)
  return isSeenSince && !isWaiting ? { ...identity, action: 'close-offers' } : null
}

export interface RewardFacts {
  /** Clients of started accounts for which nothing runs. */
  clients: readonly Client[]
  /** What was run for an account in its present session. */
  runsOf: (accountId: number) => Runs
  now: number
}

/** A reward that is looked for again and again. */
export interface RepeatedReward {
  action: ActionName
  /** In the output of a run that succeeded, but came too early. */
  deferred: RegExp
  isEnabled: (accountId: number) => boolean
}

/** The look that is due next: the account that was left alone longest goes first. */
export function repeatRewardRequest({ clients, runsOf, now }: RewardFacts, reward: RepeatedReward) {
  const { action, deferred, isEnabled } = reward
  const due = idleAccounts(clients, now).flatMap(({ identity }): Attempt[] => {
    const { accountId } = identity
    if (!isEnabled(accountId)) return []
    const last = latestTerminal(runsOf(accountId), { accountId, action, now })
    const wasDeferred = last?.status === 'succeeded' && deferred.test(last.output)
    const vainLooks = countVainLooks(runsOf(accountId), action, now)
    const wait = wasDeferred ? DEFERRED_REPEAT_MS : SETTLED_REPEAT_MS * 2 ** Math.min(vainLooks, MOST_DOUBLINGS)
    const isWaiting = last !== null && isFreshTime(attemptTime(last), now, wait)
    return isWaiting ? [] : [{ request: { ...identity, action }, last }]
  })
  return longestAgo(due)
}

/** How many of today's last looks found nothing: the day's few rewards are not worth a visit every five minutes. */
function countVainLooks(runs: Runs, action: ActionName, now: number): number {
  const looks = runs.filter(run => run.action === action && instantOf(attemptTime(run)) >= lastMidnight(now))
  return looks.length - 1 - looks.findLastIndex(run => !foundNothing(run))
}

const foundNothing = readOnce(output => /: (?:settled (?:claims|collected)=0|idle amount=0)\b/.test(output))

export interface Attempt {
  request: RewardCheckRequest
  last: Readonly<ActionRun> | null
}

/** The request whose account was attempted longest ago, or never; of equals the first. */
export function longestAgo([first, ...others]: Attempt[]): RewardCheckRequest | null {
  const timeOf = ({ last }: Attempt) => (last ? attemptTime(last) : '')
  if (!first) return null
  return others.reduce((oldest, next) => (timeOf(next) < timeOf(oldest) ? next : oldest), first).request
}
