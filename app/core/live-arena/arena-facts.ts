import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf, utcDay } from '../../shared/time.ts'
import { isFresh } from './live-arena-match.ts'
import type { ArenaSample } from './live-arena-observation.ts'
import { UNLOCK_LEVEL, UNLOCKS_LATER } from './live-arena-readiness.ts'

/** What a sample says of the account and its lobby; a sentence when it says too little to act on. */
export function readArenaFacts({ pid, captured_utc, state }: SnapshotEnvelope, now: number): ArenaSample | string {
  const { Account: account, Arena: arena, StartedUtc: startedUtc, ViewsError } = state
  const observedAtMs = instantOf(captured_utc)
  const tokens = account?.LiveTokens ?? -1
  if (!account || !startedUtc || !isFresh({ observedAtMs }, now) || ViewsError !== null || tokens < 0)
    return 'Awaiting a fresh Live Arena account and token read.'
  if (account.Level < UNLOCK_LEVEL) return UNLOCKS_LATER
  if (arena?.LiveMatchError != null) return `Awaiting a coherent Live Arena sample. ${arena.LiveMatchError}`
  const lobby = arena?.LiveLobby
  const progress = lobby?.DailyProgress
  return {
    accountId: account.AccountId,
    observedAtMs,
    dayKey: utcDay(observedAtMs),
    revision: 0,
    tokens,
    assignedMatchId: arena?.LiveMatch?.AssignedMatchId ?? null,
    client: { pid, startedUtc },
    eligible: Boolean(lobby?.HasSchedule) && !lobby?.TestRunActive,
    windowOpen: Boolean(lobby?.WindowOpen),
    windowClosesAtMs: instantOf(lobby?.ScheduleChangesAtUtc),
    tokenCost: lobby?.TokenPrice ?? null,
    usage: progress
      ? { fights: progress.Battles, losses: progress.Battles - progress.Victories, tokens: progress.Battles }
      : null,
    winStreakPopup: null,
    dailyRefill: progress?.RefillTaken ? 'claimed' : 'locked',
    inboxRefills: account.ArenaInbox,
    shop: null,
  }
}
