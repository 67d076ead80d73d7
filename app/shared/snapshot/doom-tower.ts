import { boolean, type Infer, integer, list, nullable, record, string } from '../shape.ts'

const floor = record({
  StageId: integer,
  Floor: integer,
  HasBoss: boolean,
  /** Null on a boss floor whose boss could not be proven. */
  BossTypeId: nullable(integer),
  /** Whether the current rotation's floor is passed; null when unknown. */
  Passed: nullable(boolean),
  PassedAtUtc: nullable(string),
})

const secretRoom = record({
  StageId: integer,
  ChamberNumber: integer,
  /** The floor that opens the room. */
  OpenStageId: integer,
  OpenStageFloor: integer,
  Unlocked: nullable(boolean),
  Completed: nullable(boolean),
  CompletedAtUtc: nullable(string),
})

const difficulty = record({
  DifficultyId: integer,
  /** The game's own indicator as it stands; it does not name the next stage. */
  StageIndicatorStageId: nullable(integer),
  StageIndicatorFloor: nullable(integer),
  RotationStartUtc: nullable(string),
  Floors: list(floor),
  Rooms: list(secretRoom),
})

/** The slot in which the game climbs on its own. */
const background = record({
  StateId: integer,
  RunId: nullable(string),
  FirstStageId: nullable(integer),
  LastStageId: nullable(integer),
  CompletedBattles: nullable(integer),
  WonBattles: nullable(integer),
  AutoClimb: nullable(boolean),
  Collectable: nullable(boolean),
})

/** The Doom Tower: either a read with its named limitations, or nothing but `Error`. */
export const doomTower = record({
  StaticRotationId: nullable(integer),
  UserRotationId: nullable(integer),
  RegionTypeId: nullable(integer),
  RotationLastUpdateUtc: nullable(string),
  UserRotationLastUpdateUtc: nullable(string),
  DurationMinutes: nullable(integer),
  SelectedDifficultyId: nullable(integer),
  MaxSeenDifficultyId: nullable(integer),
  AutoClimbMode: nullable(boolean),
  FeatureStatusId: nullable(integer),
  UnlockLevel: nullable(integer),
  StartGoldKeys: nullable(integer),
  StartSilverKeys: nullable(integer),
  Difficulties: list(difficulty),
  Background: nullable(background),
  Limitations: list(string),
  Error: nullable(string),
  KeyGrantPeriodUtc: nullable(string),
})

export type DoomTowerFloor = Infer<typeof floor>
export type DoomTowerRoom = Infer<typeof secretRoom>
export type DoomTowerDifficulty = Infer<typeof difficulty>
export type DoomTowerBackground = Infer<typeof background>
export type DoomTowerState = Infer<typeof doomTower>
