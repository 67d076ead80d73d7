import { type Infer, integer, list, nullable, record, string } from '../shape.ts'
import { demonLord } from './demon-lord.ts'
import { doomTower } from './doom-tower.ts'

/** Which Faction Wars crypts are open on one UTC day. */
const factionWars = record({
  DayUtc: nullable(string),
  ValidUntilUtc: nullable(string),
  OpenKeyResourceTypeIds: nullable(list(integer)),
  Error: nullable(string),
})

const arenaInboxItem = record({ ItemId: integer, ResourceTypeId: integer, Tokens: integer, ExpiresUtc: string })

/** Arena token refills that wait in the inbox. */
const arenaInbox = record({
  AsOfUtc: nullable(string),
  Error: nullable(string),
  Items: nullable(list(arenaInboxItem)),
})

const playtimeRewards = record({ Collected: integer, Total: integer, AllUnlockAtUtc: string, ResetAtUtc: string })

/** `Revision` names the current stock; it is an instant in ticks of 100 ns since the year 1, beyond 2^53. */
const marketStock = record({ Revision: string, NextRefreshUtc: string })

export const resourceBalance = record({ ResourceTypeId: integer, Name: nullable(string), Amount: nullable(integer) })

export const snapshotAccount = record({
  AccountId: integer,
  DisplayName: nullable(string),
  Level: integer,
  RslHelperAccountKey: nullable(string),
  Energy: integer,
  Silver: integer,
  Gems: integer,
  ClassicTokens: nullable(integer),
  TagTokens: nullable(integer),
  LiveTokens: nullable(integer),
  FactionWars: factionWars,
  DemonLord: demonLord,
  DoomTower: doomTower,
  ArenaInbox: arenaInbox,
  PlaytimeRewards: nullable(playtimeRewards),
  MarketStock: nullable(marketStock),
  ResourceBalances: list(resourceBalance),
})

export type FactionWarsReading = Infer<typeof factionWars>
export type ArenaInboxItem = Infer<typeof arenaInboxItem>
export type ArenaInbox = Infer<typeof arenaInbox>
export type PlaytimeRewards = Infer<typeof playtimeRewards>
export type MarketStock = Infer<typeof marketStock>
export type ResourceBalance = Infer<typeof resourceBalance>
export type SnapshotAccount = Infer<typeof snapshotAccount>
