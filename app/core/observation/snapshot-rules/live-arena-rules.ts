/*
 * Checks the live arena lobby and match observations. Tables of shapes cover what can be judged
 * one member at a time; the two exported checks add the rules that link members to each other or
 * to the views on screen. The parts of a match may each be absent and are checked only when
 * present. Any fault gives one general sentence for the lobby or the match, without naming the
 * member.
 */
import {
  boolean,
  INT32_MAX,
  integerIn,
  list,
  matching,
  nullable,
  oneOf,
  record,
  rule,
  type Shape,
} from '../../../shared/shape.ts'
import { activeViews } from '../../../shared/snapshot/reading.ts'
import type {
  LiveDraft,
  LiveFinishOverlay,
  LiveLobby,
  LiveMatch,
  ViewIdentity,
} from '../../../shared/snapshot/snapshot.ts'
import { utcStamp } from '../../../shared/time.ts'
import { isBlank, keeps } from './terms.ts'

type Views = ViewIdentity[] | null

const int32 = integerIn(0, INT32_MAX)
const positiveInt32 = integerIn(1, INT32_MAX)
const revision = nullable(int32)
/**
 * A zero-based place in a team of at most five, so 4 is the last and 5 is refused.
 */
const slot = nullable(integerIn(0, 4))
/**
 * Can be called up here because filledText is a function declaration and so is hoisted; as a const
 * arrow function further down it would throw at load. The same holds for instanceOf.
 */
const matchId = filledText(128)
/**
 * Lower-case hexadecimal only: the same id in upper case is refused.
 */
const setupId = matching(/^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/)
const battleResult = oneOf(1, 2, 3)

const heroIdentity = { InstanceId: positiveInt32, TypeId: positiveInt32 }
/**
 * Heroes are told apart by InstanceId, so two with the same TypeId may stand in one team.
 */
const team = list(record(heroIdentity), { max: 5, distinct: instanceOf })
const playerCard = nullable(record({ Name: nullable(filledText(100)), ClanName: nullable(filledText(100)) }))

/**
 * Rewards are distinct by Kind and Id together: "daily 1" and "regular 1" may stand side by side,
 * but not "daily 1" twice.
 */
const lobbyRules = {
  LeagueId: oneOf(0, 1, 2, 3, 4, 11, 12, 13, 14, 21, 22, 23, 24, 30),
  ScheduleChangesAtUtc: nullable(utcStamp),
  BattleButtonState: integerIn(0, 2),
  TokenPrice: integerIn(0, 100),
  MatchmakingRevision: revision,
  Rewards: nullable(
    list(
      record({
        Kind: oneOf('daily', 'regular', 'daily-win', 'milestone', 'seasonal-milestone', 'repeatable'),
        Id: int32,
      }),
      { max: 512, distinct: ({ Kind, Id }) => `${Kind} ${Id}` },
    ),
  ),
  DailyProgress: nullable(record({ Battles: int32, Victories: int32, RefillTaken: boolean })),
}

const matchRules = {
  MatchmakingRevision: revision,
  SearchState: nullable(integerIn(0, 5)),
  SearchResult: nullable(integerIn(0, 3)),
  AssignedMatchId: nullable(matchId),
}

const draftRules = {
  MatchId: matchId,
  Revision: revision,
  Phase: nullable(oneOf(1, 2, 3, 4, 5, 10)),
  TurnEndsAtUtc: nullable(utcStamp),
  OurHeroes: team,
  EnemyHeroes: team,
  OurBannedSlot: slot,
  OurLeaderSlot: slot,
  EnemyBannedSlot: slot,
  EnemyLeaderSlot: slot,
  Candidates: nullable(
    list(record({ ...heroIdentity, Marker: integerIn(0), PowerRank: nullable(integerIn(0)) }), {
      max: 2048,
      distinct: instanceOf,
    }),
  ),
  SetupId: nullable(setupId),
  PowerOrder: nullable(list(positiveInt32, { max: 2048, distinct: true })),
  OurPlayer: playerCard,
  EnemyPlayer: playerCard,
}

const combatRules = {
  MatchId: matchId,
  Revision: revision,
  ResultType: nullable(battleResult),
  SetupId: nullable(setupId),
}

const finishRules = { SetupId: setupId, ResultType: battleResult }

export function checkLiveLobby(lobby: LiveLobby, views: Views): string | null {
  const day = lobby.DailyProgress
  // The table cannot compare two members, so victories against battles is tested here. The lobby
  // dialog must also be among the active views.
  const valid =
    keeps(lobby, lobbyRules) && (!day || day.Victories <= day.Battles) && shows(views, 'LiveArenaDialogContext')
  return valid ? null : 'invalid Live Arena lobby observation'
}

export function checkLiveMatch(match: LiveMatch, views: Views): string | null {
  const valid =
    keeps(match, matchRules) &&
    (!match.Draft || (keeps(match.Draft, draftRules) && ranksMatchPowerOrder(match.Draft))) &&
    (!match.Combat || keeps(match.Combat, combatRules)) &&
    (!match.Finish || keeps(match.Finish, finishRules)) &&
    (!match.FinishOverlay || isLeaveOverlay(match.FinishOverlay, views))
  return valid ? null : 'invalid Live Arena match observation'
}

/**
 * A rank is a zero-based index into PowerOrder. With order [9, 8], hero 8 must have rank 1; rank 2
 * reads past the end, gives undefined and fails. A null order fails as soon as one candidate has a
 * rank. The test runs one way only: PowerOrder may hold ids that no candidate has.
 */
function ranksMatchPowerOrder({ Candidates, PowerOrder }: LiveDraft): boolean {
  return (Candidates ?? []).every(
    ({ PowerRank, InstanceId }) => PowerRank === null || PowerOrder?.[PowerRank] === InstanceId,
  )
}

/** The overlay stands over the screen that was left, and over no other. */
function isLeaveOverlay({ MatchId, SetupId, ResultType }: LiveFinishOverlay, views: Views): boolean {
  // The match id decides the rest. With one, the draft dialog must be showing, the battle view
  // must not, and SetupId must be null. Without one, the views are reversed and a well-formed
  // SetupId is required. Result 3, valid for a finish, is refused for an overlay.
  const fromDraft = MatchId !== null
  return (
    shows(views, 'LiveArenaBattleFinishOverlayContext') &&
    shows(views, 'LiveArenaDraftDialogContext') === fromDraft &&
    shows(views, 'ClientBattleViewContext') === !fromDraft &&
    (fromDraft ? matchId.fault(MatchId) === null && SetupId === null : setupId.fault(SetupId) === null) &&
    (ResultType === 1 || ResultType === 2)
  )
}

function shows(views: Views, contextClass: string): boolean {
  // When there is no list of active views, the context counts as not showing.
  return activeViews({ Views: views })?.some(view => view.ContextClass === contextClass) ?? false
}

function filledText(max: number): Shape<string> {
  return rule('filled text', value => typeof value === 'string' && value.length <= max && !isBlank(value))
}

function instanceOf(hero: { InstanceId: number }): number {
  return hero.InstanceId
}
