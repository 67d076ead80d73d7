import type {
  DoomTowerDifficulty,
  DoomTowerFloor,
  DoomTowerRoom,
  DoomTowerState,
} from '../../../shared/snapshot/snapshot.ts'

const REGION = 703
const ROTATION_UPDATED = '2026-11-06T12:12:40.083Z'

/** The boss of every tenth floor, by the place of that floor among forty. */
const bosses: Record<number, number> = { 10: 22590, 20: 22500, 30: 22450, 0: 22600 }

export function demoDoomTower(): DoomTowerState {
  return {
    StaticRotationId: 73,
    UserRotationId: 73,
    RegionTypeId: REGION,
    RotationLastUpdateUtc: ROTATION_UPDATED,
    UserRotationLastUpdateUtc: ROTATION_UPDATED,
    DurationMinutes: 43_200,
    SelectedDifficultyId: 2,
    MaxSeenDifficultyId: 2,
    AutoClimbMode: false,
    FeatureStatusId: 2,
    UnlockLevel: 40,
    StartGoldKeys: 10,
    StartSilverKeys: 10,
    Difficulties: [normal(), hard()],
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
    Limitations: [
      'DOOM_TOWER_COSTS_UNKNOWN: Stage prices are not decoded.',
      'DOOM_TOWER_RESET_SCHEDULE_UNKNOWN: The reset boundary has not been observed.',
      'DOOM_TOWER_STAGE_INDICATOR_RAW: The stage indicator is published as the game holds it.',
      'DOOM_TOWER_ROTATION_START_ABSENT: Difficulty 1 has no rotation start, so its pass facts are null.',
    ],
    Error: null,
    KeyGrantPeriodUtc: null,
  }
}

function normal(): DoomTowerDifficulty {
  return {
    DifficultyId: 1,
    StageIndicatorStageId: null,
    StageIndicatorFloor: null,
    RotationStartUtc: null,
    Floors: [floor(1, 5, null), floor(1, 10, null)],
    Rooms: [firstRoom(1, null)],
  }
}

function hard(): DoomTowerDifficulty {
  return {
    DifficultyId: 2,
    StageIndicatorStageId: stageId(2, 9),
    StageIndicatorFloor: 9,
    RotationStartUtc: '2026-11-06T16:06:52.698Z',
    Floors: [
      floor(2, 5, true),
      floor(2, 9, true),
      floor(2, 10, false),
      floor(2, 20, null),
      floor(2, 30, null),
      floor(2, 39, true),
      floor(2, 40, true),
    ],
    Rooms: [firstRoom(2, true)],
  }
}

function floor(difficulty: number, number: number, passed: boolean | null): DoomTowerFloor {
  return {
    StageId: stageId(difficulty, number),
    Floor: number,
    HasBoss: number % 10 === 0,
    BossTypeId: bosses[number % 40] ?? null,
    Passed: passed,
    PassedAtUtc: passed ? `2026-11-07T06:${String(number).padStart(2, '0')}:00Z` : null,
  }
}

function firstRoom(difficulty: number, completed: boolean | null): DoomTowerRoom {
  return {
    StageId: stageId(difficulty, 801),
    ChamberNumber: 1,
    OpenStageId: stageId(difficulty, 5),
    OpenStageFloor: 5,
    Unlocked: completed,
    Completed: completed,
    CompletedAtUtc: completed ? '2026-11-07T07:00:00Z' : null,
  }
}

/** Region, difficulty, floor: 7032040 is floor 40 of difficulty 2. Secret rooms count from 801. */
function stageId(difficulty: number, place: number): number {
  return REGION * 10_000 + difficulty * 1000 + place
}
