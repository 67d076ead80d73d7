/*
 * Runs the live arena rules through the whole snapshot validation. Each group starts from one
 * valid observation, lays small changes over it and states the sentence expected, or null for a
 * pass. The base changes are applied before those of a case, so a case may reach into an object
 * that the base put there. The unchanged base is itself the first case; without it, a refusal
 * could come from the base and prove nothing.
 */
import { type Case, check, midnight, view } from './cases.ts'

/**
 * Several values sit on a limit, so that one step breaks them: 3 victories in 3 battles pass and 4
 * do not. The two rewards share Id 1 and differ only in Kind, so turning the second into 'daily'
 * makes a duplicate.
 */
const lobby = {
  LeagueId: 14,
  HasSchedule: true,
  WindowOpen: true,
  ScheduleChangesAtUtc: midnight,
  BattleButtonState: 1,
  BattleButtonEnabled: true,
  TokenPrice: 1,
  TestRunActive: false,
  MatchmakingInProgress: false,
  MatchmakingRevision: null,
  Rewards: [
    { Kind: 'daily', Id: 1 },
    { Kind: 'regular', Id: 1 },
  ],
  DailyProgress: { Battles: 3, Victories: 3, RefillTaken: false },
}
check(
  'Live Arena lobby',
  [
    [null, {}],
    ...Object.entries({
      'LiveLobby.LeagueId': 15,
      'LiveLobby.BattleButtonState': 3,
      'LiveLobby.TokenPrice': 101,
      'LiveLobby.ScheduleChangesAtUtc': '2026-02-30T00:00:00Z',
      'LiveLobby.Rewards.1.Kind': 'daily',
      'LiveLobby.Rewards.0.Kind': 'hourly',
      'LiveLobby.DailyProgress.Victories': 4,
    }).map(([path, value]): Case => ['invalid Live Arena lobby observation', { [`Arena.${path}`]: value }]),
    ['invalid Live Arena lobby observation', { Views: [view('LiveArenaDialogContext', 2)] }],
    ['invalid Live Arena lobby observation', { 'Views.0.Visibility': 0 }],
    [
      'live arena lobby family has both LiveLobbyError and LiveLobby non-null (a §6 impossible state)',
      { 'Arena.LiveLobbyError': 'x', 'Arena.LiveLobby.LeagueId': 15 },
    ],
  ],
  { Views: [view('LiveArenaDialogContext')], 'Arena.LiveLobby': lobby },
)

const setup = '0123abcd-0123-0123-0123-0123456789ab'
const hero = (InstanceId: number) => ({ InstanceId, TypeId: 10 })
/**
 * AssignedMatchId has the full 128 characters, the team is full at five and the banned slot is the
 * last one, 4. PowerOrder [9, 8] fits the candidates: rank 0 is hero 9 and rank 1 is hero 8. The
 * draft's LeagueId of 99 shows that this member is not held to the lobby's league list.
 */
const match = {
  MatchmakingInProgress: false,
  MatchmakingRevision: 3,
  FriendlySearch: false,
  SearchState: 3,
  SearchResult: null,
  AssignedMatchId: 'm'.repeat(128),
  Draft: {
    MatchId: 'm',
    Friendly: false,
    Revision: 1,
    Phase: 10,
    TurnEndsAtUtc: midnight,
    OurTurn: true,
    WeStarted: null,
    CanConfirm: null,
    OurHeroes: [5, 4, 3, 2, 1].map(hero),
    EnemyHeroes: [],
    OurBannedSlot: 4,
    OurLeaderSlot: null,
    EnemyBannedSlot: null,
    EnemyLeaderSlot: null,
    LeagueId: 99,
    Candidates: [
      { ...hero(8), Marker: 0, PowerRank: 1 },
      { ...hero(9), Marker: 0, PowerRank: 0 },
    ],
    SetupId: setup,
    PowerOrder: [9, 8],
    OurPlayer: { Name: null, ClanName: null },
    EnemyPlayer: null,
  },
  Combat: {
    MatchId: 'm',
    Friendly: false,
    Revision: 0,
    Active: true,
    AutoEnabled: null,
    ResultType: null,
    SetupId: null,
  },
  Finish: { SetupId: setup, Friendly: false, ResultType: 3 },
  WinStreakDontAskAgain: null,
  FinishOverlay: null,
}
const overlayViews = [view('LiveArenaBattleFinishOverlayContext'), view('ClientBattleViewContext')]
/**
 * Has a setup id and no match id, the form that belongs over the battle view. The same object is
 * refused under the base views and passes with overlayViews; with a match id instead, it needs the
 * draft dialog view.
 */
const overlay = { MatchId: null, SetupId: setup, Friendly: false, ResultType: 2 }
// Setting OurHeroes.5 adds a sixth hero, and setting OurHeroes.4 to hero 5 repeats the first one,
// so size and uniqueness are tested apart.
check(
  'Live Arena match',
  [
    [null, {}],
    ...Object.entries({
      AssignedMatchId: 'm'.repeat(129),
      SearchState: 6,
      'Draft.MatchId': ' ',
      'Draft.Phase': 6,
      'Draft.OurHeroes.5': hero(6),
      'Draft.OurHeroes.4': hero(5),
      'Draft.OurBannedSlot': 5,
      'Draft.OurLeaderSlot': -1,
      'Draft.SetupId': setup.toUpperCase(),
      'Draft.PowerOrder': null,
      'Draft.Candidates.0.PowerRank': 2,
      'Draft.OurPlayer.Name': '',
      'Combat.ResultType': 0,
      'Finish.ResultType': 4,
      FinishOverlay: overlay,
    }).map(([path, value]): Case => ['invalid Live Arena match observation', { [`Arena.LiveMatch.${path}`]: value }]),
    [null, { Views: overlayViews, 'Arena.LiveMatch.FinishOverlay': overlay }],
    ...[{ ResultType: 3 }, { SetupId: null }, { MatchId: 'm', SetupId: null }].map(
      (part): Case => [
        'invalid Live Arena match observation',
        { Views: overlayViews, 'Arena.LiveMatch.FinishOverlay': { ...overlay, ...part } },
      ],
    ),
    [
      null,
      {
        Views: [view('LiveArenaBattleFinishOverlayContext'), view('LiveArenaDraftDialogContext')],
        'Arena.LiveMatch.FinishOverlay': { ...overlay, MatchId: 'm', SetupId: null },
      },
    ],
  ],
  { 'Arena.LiveMatch': match },
)
