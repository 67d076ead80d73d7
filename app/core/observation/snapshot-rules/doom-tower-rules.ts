/*
 * Checks a Doom Tower reading and returns the first fault as a sentence, or null. A reading with
 * an error must be otherwise empty, apart from the key grant period. A successful one passes
 * through the scalar ranges, the timestamps and limitations, the difficulty rows and last the
 * background state. Within a difficulty, floors and chambers share one set of stage ids, so the
 * floors have to be walked first.
 */
import { integerIn, nullable, oneOf } from '../../../shared/shape.ts'
import type {
  DoomTowerDifficulty,
  DoomTowerFloor,
  DoomTowerRoom,
  DoomTowerState,
} from '../../../shared/snapshot/snapshot.ts'
import { isDateOrNull, within } from './terms.ts'

/**
 * The keys must be member names of the tower state, because checkRanges uses them to read the
 * value as well as the shape. Null is admitted throughout. FeatureStatusId is a set and not a
 * range: 0, 2 and 3 pass, 1 does not.
 */
const admittedRanges = {
  StaticRotationId: nullable(integerIn(1)),
  UserRotationId: nullable(integerIn(1)),
  RegionTypeId: nullable(integerIn(701, 703)),
  DurationMinutes: nullable(integerIn(1, 600_000)),
  SelectedDifficultyId: nullable(integerIn(1, 4)),
  MaxSeenDifficultyId: nullable(integerIn(1, 4)),
  FeatureStatusId: nullable(oneOf(0, 2, 3)),
  UnlockLevel: nullable(integerIn(0, 200)),
  StartGoldKeys: nullable(integerIn(0, 1000)),
  StartSilverKeys: nullable(integerIn(0, 1000)),
}

export function checkDoomTowerGrammar(tower: DoomTowerState): string | null {
  if (tower.Error !== null)
    return carriesOnlyError(tower) ? null : 'unknown Doom Tower availability must carry only an error'
  return (
    checkRanges(tower) ??
    checkReading(tower) ??
    checkDifficulties(tower.Difficulties) ??
    (tower.Background && !within(tower.Background.StateId, 0, 5)
      ? 'Doom Tower background state is outside the admitted enum 0..5'
      : null)
  )
}

/** The key grant period may be known beside an error. */
function carriesOnlyError(tower: DoomTowerState): boolean {
  // KeyGrantPeriodUtc is taken out under an unused name so that it escapes the null test below.
  // What remains in `others`, Background included, must be null.
  const { Error: error, Difficulties, Limitations, KeyGrantPeriodUtc: _, ...others } = tower
  return (
    error !== '' &&
    Difficulties.length === 0 &&
    Limitations.length === 0 &&
    Object.values(others).every(value => value === null)
  )
}

function checkRanges(tower: DoomTowerState): string | null {
  for (const name of Object.keys(admittedRanges) as (keyof typeof admittedRanges)[])
    if (admittedRanges[name].fault(tower[name]))
      return `Doom Tower ${name} ${JSON.stringify(tower[name])} is outside its admitted range`
  return null
}

function checkReading(tower: DoomTowerState): string | null {
  if (!isDateOrNull(tower.RotationLastUpdateUtc) || !isDateOrNull(tower.UserRotationLastUpdateUtc))
    return 'Doom Tower rotation timestamp is not a date'
  // An empty list and a list with an empty sentence are both refused, so a successful reading has
  // at least one limitation.
  if (tower.Limitations.length === 0 || tower.Limitations.includes(''))
    return 'a successful Doom Tower read carries its named limitation sentences'
  return null
}

function checkDifficulties(rows: DoomTowerDifficulty[]): string | null {
  if (rows.length > 4) return 'Doom Tower difficulty rows exceed bounds'
  const seen = new Set<number>()
  for (const row of rows) {
    if (!within(row.DifficultyId, 1, 4) || seen.has(row.DifficultyId))
      return 'invalid or duplicate Doom Tower difficulty row'
    seen.add(row.DifficultyId)
    const fault = checkDifficulty(row)
    if (fault) return fault
  }
  return null
}

function checkDifficulty(row: DoomTowerDifficulty): string | null {
  // The two null tests must agree: both members set or both null. A stage id without its floor is
  // refused.
  if ((row.StageIndicatorStageId === null) !== (row.StageIndicatorFloor === null))
    return 'Doom Tower stage indicator stage and floor must publish together'
  if (!isDateOrNull(row.RotationStartUtc)) return 'Doom Tower rotation start is not a date'
  if (row.Floors.length > 120 || row.Rooms.length > 12)
    return 'Doom Tower stage rows exceed the 120 floors + 12 chambers layout'
  // One set serves both lists, which makes stage ids unique across the whole difficulty. If a
  // floor has StageId 7, a chamber with StageId 7 is refused as a duplicate.
  const stages = new Set<number>()
  return checkFloors(row.Floors, stages) ?? checkRooms(row.Rooms, stages)
}

function checkFloors(floors: DoomTowerFloor[], stages: Set<number>): string | null {
  for (const { StageId, Floor, HasBoss, BossTypeId, PassedAtUtc } of floors) {
    if (StageId < 1 || stages.has(StageId) || !within(Floor, 1, 120)) return 'invalid or duplicate Doom Tower floor row'
    stages.add(StageId)
    if (!isDateOrNull(PassedAtUtc)) return 'Doom Tower pass timestamp is not a date'
    // Leaves only the boss tests out, as they are the last in the loop. A boss floor with an
    // unknown type therefore passes; a type on a floor without a boss does not.
    if (BossTypeId === null) continue
    if (!HasBoss) return 'a non-boss Doom Tower floor publishes no BossTypeId'
    if (!within(BossTypeId, 22_000, 22_999))
      return `Doom Tower BossTypeId ${BossTypeId} is outside the boss hero-type range 22000..22999`
  }
  return null
}

function checkRooms(rooms: DoomTowerRoom[], stages: Set<number>): string | null {
  for (const { StageId, ChamberNumber, OpenStageId, OpenStageFloor, CompletedAtUtc } of rooms) {
    // OpenStageId is not looked up in the set, so it may equal the stage id of a floor or chamber
    // already seen. Only the chamber's own StageId must be new.
    const valid =
      StageId > 0 &&
      !stages.has(StageId) &&
      within(ChamberNumber, 1, 12) &&
      OpenStageId > 0 &&
      within(OpenStageFloor, 1, 120)
    if (!valid) return 'invalid or duplicate Doom Tower chamber row'
    stages.add(StageId)
    if (!isDateOrNull(CompletedAtUtc)) return 'Doom Tower completion timestamp is not a date'
  }
  return null
}
