import { boolean, type Infer, integer, list, nullable, record, string } from '../shape.ts'
import { liveLobby, liveMatch } from './live-arena.ts'

const opponent = record({
  Index: integer,
  Id: integer,
  Name: string,
  TeamPower: integer,
  Points: integer,
  HeroTypeIds: list(integer),
  Clan: nullable(string),
  /** The power as the game displays it, such as "180K". */
  PowerShown: nullable(string),
  /** The power of all teams together; what counts in the Tag Team Arena. */
  TeamsPower: integer,
  /** 0 not fought yet, 1 defeated, 2 won. */
  Status: integer,
})

const opponentList = record({
  /** Whether the list belongs to the Tag Team Arena. */
  Tag: boolean,
  Opponents: list(opponent),
  FreeRefresh: nullable(boolean),
})

const squads = record({ Squads: list(list(integer)), SlotsOffset: integer })

/** Slots are -1 where none is chosen. */
const draft = record({
  Phase: integer,
  OurTurn: boolean,
  WeStarted: boolean,
  EnemyTypeIds: list(integer),
  OurTypeIds: list(integer),
  EnemyBannedSlot: integer,
  OurBannedSlot: integer,
  ProposedEnemyBan: integer,
  EnemyLeaderSlot: integer,
  OurLeaderSlot: integer,
})

const battleFinish = record({ Screen: string, ResultType: integer, FinishCause: integer })

/** Seven families, each a value or the sentence that says why there is none. */
export const snapshotArena = record({
  ClassicError: nullable(string),
  Classic: nullable(opponentList),
  TagError: nullable(string),
  Tag: nullable(opponentList),
  SquadsError: nullable(string),
  Squads: nullable(squads),
  DraftError: nullable(string),
  Draft: nullable(draft),
  FinishError: nullable(string),
  Finish: nullable(battleFinish),
  LiveLobby: nullable(liveLobby),
  LiveLobbyError: nullable(string),
  LiveMatch: nullable(liveMatch),
  LiveMatchError: nullable(string),
})

export type ArenaOpponent = Infer<typeof opponent>
export type ArenaOpponentList = Infer<typeof opponentList>
export type ArenaSquads = Infer<typeof squads>
export type ArenaDraft = Infer<typeof draft>
export type SnapshotArena = Infer<typeof snapshotArena>
