import assert from 'node:assert/strict'
import { type LiveArenaPolicy, liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import type { LiveLobby, LiveMatch, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { HOUR_MS, stamp, utcDay } from '../../shared/time.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import { type Changes, changed, view } from '../observation/snapshot-rules/cases.ts'
import { validateSnapshot } from '../observation/snapshot-validation.ts'
import type { DraftFacts, DraftHero } from './draft-selection.ts'
import type { LiveArenaObservation } from './live-arena-observation.ts'

export const noon = Date.parse('2026-01-01T12:00:00Z')
const lobbyView = view('LiveArenaDialogContext')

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

/** The lobby above, as the rules read it, and what is different. */
export function observed(changes: Partial<LiveArenaObservation> | Partial<DraftFacts> = {}): LiveArenaObservation {
  const { observedAtMs = noon } = changes as Partial<LiveArenaObservation>
  return {
    accountId: 7,
    dayKey: utcDay(observedAtMs),
    revision: 0,
    phase: 'lobby',
    matchId: null,
    tokens: 5,
    assignedMatchId: null,
    client: { pid: 101, startedUtc: '2026-01-01T08:00:00Z' },
    eligible: true,
    windowOpen: true,
    windowClosesAtMs: noon + 8 * HOUR_MS,
    tokenCost: 1,
    usage: { fights: 2, losses: 1, tokens: 2 },
    winStreakPopup: null,
    dailyRefill: 'locked',
    inboxRefills: { AsOfUtc: stamp(observedAtMs), Error: null, Items: [] },
    shop: null,
    ageOf: moment => observedAtMs - moment,
    ...changes,
    observedAtMs,
  } as LiveArenaObservation
}

export const policy: LiveArenaPolicy = { ...liveArenaDefaults, enabled: true, useExpiringInboxRefills: false }

/** A champion whose type is ten times its instance. */
export const hero = (instanceId: number, parts: Partial<DraftHero> = {}): DraftHero => ({
  instanceId,
  typeId: instanceId * 10,
  ...parts,
})

/** Our first turn of a draft: nobody has picked yet. */
export const firstPick: DraftFacts = {
  phase: 'pick',
  tier: 'silver',
  selfPicks: [],
  opponentPicks: [],
  selfBan: null,
  opponentBan: null,
  selfLeader: null,
  opponentLeader: null,
  turn: 'self',
  turnId: 'first',
  deadlineMs: noon + HOUR_MS,
  requiredCount: 1,
  legalCandidates: [3, 2, 1].map(id => hero(id, { powerRank: id })),
  leaderAuras: null,
}
