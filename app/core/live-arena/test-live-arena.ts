import assert from 'node:assert/strict'
import type { LiveLobby, LiveMatch, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import { type Changes, changed, view } from '../observation/snapshot-rules/cases.ts'
import { validateSnapshot } from '../observation/snapshot-validation.ts'

export const noon = Date.parse('2026-01-01T12:00:00Z')
export const lobbyView = view('LiveArenaDialogContext')

const lobby: LiveLobby = {
  LeagueId: 14,
  HasSchedule: true,
  WindowOpen: true,
  ScheduleChangesAtUtc: '2026-01-01T20:00:00Z',
  BattleButtonState: 1,
  BattleButtonEnabled: true,
  TokenPrice: 1,
  TestRunActive: false,
  MatchmakingInProgress: false,
  MatchmakingRevision: 3,
  Rewards: [],
  DailyProgress: { Battles: 2, Victories: 1, RefillTaken: false },
}

const match: LiveMatch = {
  MatchmakingInProgress: false,
  MatchmakingRevision: 3,
  FriendlySearch: false,
  SearchState: 0,
  SearchResult: null,
  AssignedMatchId: null,
  Draft: null,
  Combat: null,
  Finish: null,
  WinStreakDontAskAgain: null,
  FinishOverlay: null,
}

/** What the engine reads in an idle lobby with five tokens, and what is different; always a sample that is admitted. */
export function sample(changes: Changes = {}, at = noon): SnapshotEnvelope {
  const base = demoSnapshot(101, 0, at).snapshot
  const read = changed(base, {
    Views: [lobbyView],
    ViewsError: null,
    'Account.Level': 60,
    'Account.LiveTokens': 5,
    'Arena.LiveLobby': lobby,
    'Arena.LiveMatch': match,
    ...changes,
  }) as SnapshotEnvelope
  assert.equal(validateSnapshot(read, read.pid), null)
  return read
}
