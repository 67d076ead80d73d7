import { boolean, type Infer, integer, list, nullable, record, type Shape, string } from '../shape.ts'
import { snapshotAccount } from './account.ts'
import { snapshotArena } from './arena.ts'
import { readCapability } from './capabilities.ts'
import { questsReading } from './quests.ts'
import { rosterReading } from './roster.ts'
import { viewIdentity } from './views.ts'

export type * from './account.ts'
export type * from './arena.ts'
export * from './capabilities.ts'
export type * from './demon-lord.ts'
export type * from './doom-tower.ts'
export type * from './live-arena.ts'
export type * from './quests.ts'
export type * from './roster.ts'
export type * from './views.ts'

/** The one version of the snapshot contract that this build speaks. */
export const ENGINE_API_VERSION = 29

const namedCause = record({ code: string, message: string })

/** What the engine says about its own action capabilities. */
const actionGate = record({
  status: string as Shape<'reported' | 'unavailable'>,
  code: nullable(string),
  message: nullable(string),
  capabilities: list(record({ capability: string, enabled: boolean, cause: nullable(namedCause) })),
  flaps: list(
    record({ capability: string, transitions: integer, window_seconds: integer, code: string, message: string }),
  ),
})

const snapshotState = record({
  Pid: integer,
  /** Start of the game process; tells two processes with the same pid apart. */
  StartedUtc: nullable(string),
  ImagePath: nullable(string),
  ProductVersion: nullable(string),
  Foreground: boolean,
  Minimized: boolean,
  WindowVisible: boolean,
  QueryLimitedAllowed: boolean,
  ReadMemoryAllowed: boolean,
  /** An open set; only "candidate-state-validated" marks a read to act on. */
  Status: string,
  Detail: nullable(string),
  GameAssemblySha256: nullable(string),
  AnchorCandidates: integer,
  ValidRoots: integer,
  Account: nullable(snapshotAccount),
  Arena: nullable(snapshotArena),
  QuestsError: nullable(string),
  Quests: nullable(questsReading),
  RosterError: nullable(string),
  Roster: nullable(rosterReading),
  ViewsError: nullable(string),
  Views: nullable(list(viewIdentity)),
  Capabilities: list(readCapability),
  Modules: list(record({ Name: string, Path: string, Base: integer, Bytes: integer })),
})

/**
 * One observation of one game client. The engine sends exactly these members, under these names;
 * null stands for a value that was not read, an empty list for a read that found nothing.
 */
export const snapshotEnvelope = record({
  ok: boolean,
  engine_api_version: integer,
  reader_version: string,
  pid: integer,
  captured_utc: string,
  action_gate: actionGate,
  state: snapshotState,
})

export type ActionGate = Infer<typeof actionGate>
export type SnapshotState = Infer<typeof snapshotState>
export type SnapshotEnvelope = Infer<typeof snapshotEnvelope>
