/*
 * Turns a snapshot of the account and the arena into one sentence that says why no ranked match
 * can be played. The checks run in a fixed order and the first that applies wins: a policy error,
 * the account level, the token balance, the lobby, its schedule, and last the token stock or the
 * battle button. Each path returns text, so there is no result that means a match may begin.
 */
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import type { LiveLobby, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf, stamp } from '../../shared/time.ts'

export const UNLOCK_LEVEL = 50
export const UNLOCKS_LATER = `Live Arena unlocks at account level ${UNLOCK_LEVEL}.`

/** The screens of a match, from the search to its result. The lobby is none of them. */
export const liveArenaMatchViews: ReadonlySet<string> = new Set([
  'LiveArenaMatchMakingDialogContext',
  'LiveArenaDraftDialogContext',
  'LiveArenaBattleFinishOverlayContext',
  'BattleFinishLiveArenaDialogContext',
  'LiveArenaWinStreakRegisterOverlayContext',
])

type Refills = Pick<
  LiveArenaPolicy,
  'useExpiringInboxRefills' | 'additionalInboxRefillsPerDay' | 'maxGemRefillsPerReset'
>

/** Why no ranked match can be played where nothing drives the Live Arena. */
export function liveArenaReadiness(
  { Account: account, Arena: arena }: Pick<SnapshotState, 'Account' | 'Arena'>,
  policy: Refills | { error: string },
  now: number,
): string {
  if ('error' in policy) return policy.error
  if (account && account.Level < UNLOCK_LEVEL) return UNLOCKS_LATER
  // A missing account or balance becomes -1, which keeps "unreadable" apart from a real stock of
  // 0, whose cause is worked out at the end.
  const tokens = account?.LiveTokens ?? -1
  if (tokens < 0) return 'Live Arena token balance is unreadable.'
  if (arena?.LiveLobbyError != null) return `Live Arena lobby is unreadable. ${arena.LiveLobbyError}`
  const lobby = arena?.LiveLobby
  if (!lobby) return 'Open the Live Arena Battle tab in Raid to observe the ranked window.'
  return windowCause(lobby, now) ?? (tokens === 0 ? noTokensCause(lobby, policy) : matchmakingCause(lobby))
}

function windowCause(lobby: LiveLobby, now: number): string | null {
  if (lobby.MatchmakingInProgress) return 'Live Arena matchmaking is already in progress.'
  if (!lobby.HasSchedule) return 'Live Arena ranked schedule is unreadable.'
  const changesAt = instantOf(lobby.ScheduleChangesAtUtc ?? '')
  // The negated form also catches NaN, for which every comparison is false; `changesAt <= now`
  // would let it pass. A change due exactly now counts as past.
  if (!(changesAt > now)) return 'Awaiting a fresh Live Arena schedule observation.'
  if (!lobby.WindowOpen) return windowClosedUntil(changesAt)
  return lobby.TestRunActive ? 'Live Arena is showing a test run.' : null
}

export function windowClosedUntil(changesAt: number): string {
  return `Live Arena ranked window is closed until ${stamp(changesAt)}.`
}

function noTokensCause({ DailyProgress }: LiveLobby, policy: Refills): string {
  const inbox = policy.useExpiringInboxRefills || policy.additionalInboxRefillsPerDay > 0
  // Without `DailyProgress` the refill counts as not taken, so it is still named.
  const sources = [
    !DailyProgress?.RefillTaken && 'the earned refill',
    inbox && 'eligible inbox claims',
    policy.maxGemRefillsPerReset > 0 && 'the shop quote',
  ].filter(Boolean)
  // With the earned refill untaken, no inbox claims and one gem refill allowed, the sentence ends
  // in "the earned refill, the shop quote". The list is empty only when the refill is taken and
  // the policy allows neither inbox nor shop.
  return sources.length > 0
    ? `No Live Arena tokens in stock. The ranked adapter cannot verify ${sources.join(', ')}.`
    : 'No Live Arena tokens in stock. The earned refill is already claimed.'
}

function matchmakingCause({ BattleButtonState, BattleButtonEnabled, TokenPrice }: LiveLobby): string {
  if (BattleButtonState === 2) return 'A Live Arena regular reward is blocking matchmaking.'
  if (BattleButtonState !== 1 || !BattleButtonEnabled) return 'Live Arena ranked matchmaking is unavailable in Raid.'
  return TokenPrice === 1
    ? 'Ranked matchmaking unavailable. The live match adapter cannot yet submit and verify an owned match.'
    : 'Live Arena ranked token cost differs from the supported one-token cost.'
}
