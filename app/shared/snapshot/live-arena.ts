import { boolean, type Infer, integer, list, nullable, record, type Shape, string } from '../shape.ts'

type RewardKind = 'daily' | 'regular' | 'daily-win' | 'milestone' | 'seasonal-milestone' | 'repeatable'

const reward = record({ Kind: string as Shape<RewardKind>, Id: integer })

/** The lobby; only there while its dialog is open. */
export const liveLobby = record({
  LeagueId: integer,
  HasSchedule: boolean,
  WindowOpen: boolean,
  /** When the ranked window opens, or closes while it is open. */
  ScheduleChangesAtUtc: nullable(string),
  /** 1 starts matchmaking; at 2 a waiting chest blocks it. */
  BattleButtonState: integer,
  BattleButtonEnabled: boolean,
  TokenPrice: integer,
  TestRunActive: boolean,
  MatchmakingInProgress: boolean,
  MatchmakingRevision: nullable(integer),
  Rewards: nullable(list(reward)),
  DailyProgress: nullable(record({ Battles: integer, Victories: integer, RefillTaken: boolean })),
})

const hero = record({ InstanceId: integer, TypeId: integer })

const candidate = record({
  InstanceId: integer,
  TypeId: integer,
  /** The champion's tag in the game. */
  Marker: integer,
  /** Its position in `PowerOrder`. */
  PowerRank: nullable(integer),
})

const playerCard = record({ Name: nullable(string), ClanName: nullable(string) })

const draft = record({
  MatchId: string,
  Friendly: boolean,
  Revision: nullable(integer),
  /** 1 matchmaking, 2 pick, 3 ban, 4 leader, 5 battle. */
  Phase: nullable(integer),
  TurnEndsAtUtc: nullable(string),
  OurTurn: nullable(boolean),
  WeStarted: nullable(boolean),
  CanConfirm: nullable(boolean),
  OurHeroes: list(hero),
  EnemyHeroes: list(hero),
  OurBannedSlot: nullable(integer),
  OurLeaderSlot: nullable(integer),
  EnemyBannedSlot: nullable(integer),
  EnemyLeaderSlot: nullable(integer),
  LeagueId: integer,
  /** The champions that may be picked. */
  Candidates: nullable(list(candidate)),
  SetupId: nullable(string),
  /** Champion instances by their power. */
  PowerOrder: nullable(list(integer)),
  OurPlayer: nullable(playerCard),
  EnemyPlayer: nullable(playerCard),
})

const combat = record({
  MatchId: string,
  Friendly: boolean,
  Revision: nullable(integer),
  Active: boolean,
  AutoEnabled: nullable(boolean),
  ResultType: nullable(integer),
  SetupId: nullable(string),
})

/** A result of 1 is a win. */
const finish = record({ SetupId: string, Friendly: boolean, ResultType: integer })

/** Left from the draft it names the match, left from combat the setup. */
const finishOverlay = record({
  MatchId: nullable(string),
  SetupId: nullable(string),
  Friendly: boolean,
  ResultType: integer,
})

export const liveMatch = record({
  MatchmakingInProgress: boolean,
  MatchmakingRevision: nullable(integer),
  FriendlySearch: nullable(boolean),
  /** 1 is searching, 2 and 3 have a match assigned. */
  SearchState: nullable(integer),
  SearchResult: nullable(integer),
  AssignedMatchId: nullable(string),
  Draft: nullable(draft),
  Combat: nullable(combat),
  Finish: nullable(finish),
  WinStreakDontAskAgain: nullable(boolean),
  FinishOverlay: nullable(finishOverlay),
})

export type LiveLobby = Infer<typeof liveLobby>
export type LiveLobbyReward = Infer<typeof reward>
export type LiveHero = Infer<typeof hero>
export type LivePlayerCard = Infer<typeof playerCard>
export type LiveDraft = Infer<typeof draft>
export type LiveFinishOverlay = Infer<typeof finishOverlay>
export type LiveMatch = Infer<typeof liveMatch>
