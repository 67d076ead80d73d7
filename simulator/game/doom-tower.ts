import type { DoomTowerDifficulty, DoomTowerState } from '../../app/shared/snapshot/snapshot.ts'
import { lastMidnight } from '../../app/shared/time.ts'
import { DAY, HOUR, stamp } from './clock.ts'

const REGION = 703
const FLOORS = 120
const SECRET_ROOMS = 12
const ROTATION = 30 * DAY
const FIRST_ROTATION = Date.UTC(2026, 0, 7, 12)
/** The bosses of this region by floor; they return in the same order. */
const BOSSES = [22590, 22500, 22450, 22600]

/** How far the account has climbed in one rotation, by difficulty. */
export interface DoomTower {
  rotation: number
  passed: Record<1 | 2, { floors: number; rooms: number[] }>
}

export function rotationOf(now: number): number {
  return Math.floor((now - FIRST_ROTATION) / ROTATION)
}

export function createDoomTower(now: number): DoomTower {
  return { rotation: rotationOf(now), passed: { 1: { floors: 0, rooms: [] }, 2: { floors: 0, rooms: [] } } }
}

function stageOf(difficulty: number, floor: number): number {
  return REGION * 10_000 + difficulty * 1000 + floor
}

export function readDoomTower(tower: DoomTower, now: number): DoomTowerState {
  const start = FIRST_ROTATION + tower.rotation * ROTATION
  return {
    StaticRotationId: 60 + tower.rotation,
    UserRotationId: 60 + tower.rotation,
    RegionTypeId: REGION,
    RotationLastUpdateUtc: stamp(start),
    UserRotationLastUpdateUtc: stamp(start),
    DurationMinutes: ROTATION / 60_000,
    SelectedDifficultyId: 2,
    MaxSeenDifficultyId: 2,
    AutoClimbMode: false,
    FeatureStatusId: 2,
    UnlockLevel: 40,
    StartGoldKeys: 10,
    StartSilverKeys: 10,
    Difficulties: [readDifficulty(tower, 1, start), readDifficulty(tower, 2, start)],
    Background: {
      StateId: 0,
      RunId: null,
      FirstStageId: null,
      LastStageId: null,
      CompletedBattles: null,
      WonBattles: null,
      AutoClimb: null,
      Collectable: null,
    },
    Limitations: ['DOOM_TOWER_STAGE_INDICATOR_RAW: The stage indicator is published as the game keeps it.'],
    Error: null,
    KeyGrantPeriodUtc: stamp(lastMidnight(now)),
  }
}

function readDifficulty({ passed }: DoomTower, difficulty: 1 | 2, start: number): DoomTowerDifficulty {
  const { floors, rooms } = passed[difficulty]
  const current = Math.min(floors + 1, FLOORS)
  const passedAt = (floor: number) => stamp(start + floor * HOUR)
  return {
    DifficultyId: difficulty,
    StageIndicatorStageId: stageOf(difficulty, current),
    StageIndicatorFloor: current,
    RotationStartUtc: stamp(start),
    Floors: Array.from({ length: FLOORS }, (_, index) => {
      const floor = index + 1
      return {
        StageId: stageOf(difficulty, floor),
        Floor: floor,
        HasBoss: floor % 10 === 0,
        BossTypeId: floor % 10 === 0 ? (BOSSES[(floor / 10 - 1) % BOSSES.length] as number) : null,
        Passed: floor <= floors,
        PassedAtUtc: floor <= floors ? passedAt(floor) : null,
      }
    }),
    Rooms: Array.from({ length: SECRET_ROOMS }, (_, index) => {
      const room = index + 1
      const opensAt = 10 * index + 5
      const isComplete = rooms.includes(room)
      return {
        StageId: stageOf(difficulty, 800 + room),
        ChamberNumber: room,
        OpenStageId: stageOf(difficulty, opensAt),
        OpenStageFloor: opensAt,
        Unlocked: opensAt <= floors,
        Completed: isComplete,
        CompletedAtUtc: isComplete ? passedAt(opensAt) : null,
      }
    }),
  }
}
