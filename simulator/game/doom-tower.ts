import type { DoomTowerBackground, DoomTowerDifficulty, DoomTowerState } from '../../app/shared/snapshot/snapshot.ts'
import { DAY_MS, HOUR_MS, lastMidnight, MINUTE_MS, stamp } from '../../app/shared/time.ts'
import type { BackgroundBattles } from './background.ts'

const REGION = 703
const FLOORS = 120
const SECRET_ROOMS = 12
const BOSS_FLOORS = Array.from({ length: FLOORS / 10 }, (_, index) => 10 * (index + 1))
const ROTATION = 30 * DAY_MS
const FIRST_ROTATION = Date.UTC(2026, 0, 7, 12)
/** The bosses of this region by floor; they return in the same order. */
const BOSSES = [22590, 22500, 22450, 22600]

/** How far the account has climbed in one rotation, by difficulty. */
export interface DoomTower {
  rotation: number
  /** Rooms with the time at which they were cleared. */
  passed: Record<Difficulty, { floors: number; rooms: Record<number, number> }>
}

export type Difficulty = 1 | 2

/** The game lists them in this order. */
const LISTED: Difficulty[] = [2, 1]

export function rotationOf(now: number): number {
  return Math.floor((now - FIRST_ROTATION) / ROTATION)
}

export function createDoomTower(now: number): DoomTower {
  return { rotation: rotationOf(now), passed: { 1: { floors: 0, rooms: {} }, 2: { floors: 0, rooms: {} } } }
}

export function stageOf(difficulty: number, floor: number): number {
  return REGION * 10_000 + difficulty * 1000 + floor
}

export function hasBoss(floor: number): boolean {
  return floor % 10 === 0
}

/** What gold keys can buy next, on the first difficulty that has something left: a boss, or the floors before one. */
export function nextFloors({ passed }: DoomTower, order: readonly Difficulty[] = LISTED) {
  const difficulty = order.find(difficulty => passed[difficulty].floors < FLOORS)
  if (!difficulty) return null
  const first = passed[difficulty].floors + 1
  const floors = [first]
  while (!hasBoss(first) && !hasBoss(floors.length + first)) floors.push(floors.length + first)
  return { difficulty, floors }
}

/**
 * The highest beaten floor whose boss may be fought again: of the first of these bosses that has one, on Hard; or of
 * any boss.
 */
export function repeatableBoss({ passed }: DoomTower, bossTypes: readonly number[] | null) {
  const beaten = ([1, 2] as const)
    .filter(difficulty => !bossTypes || difficulty === 2)
    .flatMap(difficulty => BOSS_FLOORS.map(floor => ({ difficulty, floor })))
    .filter(({ difficulty, floor }) => floor <= passed[difficulty].floors)
    .sort((a, b) => b.floor - a.floor)
  if (!bossTypes) return beaten[0] ?? null
  return bossTypes.map(type => beaten.find(({ floor }) => bossOf(floor) === type)).find(Boolean) ?? null
}

export function openRoom({ passed }: DoomTower) {
  for (const difficulty of LISTED)
    for (let room = 1; room <= SECRET_ROOMS; room++)
      if (opensAt(room) <= passed[difficulty].floors && !passed[difficulty].rooms[room])
        return { difficulty, room, stageId: stageOf(difficulty, 800 + room) }
  return null
}

function opensAt(room: number): number {
  return 10 * room - 5
}

function bossOf(floor: number): number {
  return BOSSES[(floor / 10 - 1) % BOSSES.length] as number
}

export function readDoomTower(tower: DoomTower, background: BackgroundBattles | null, now: number): DoomTowerState {
  const start = FIRST_ROTATION + tower.rotation * ROTATION
  return {
    StaticRotationId: 60 + tower.rotation,
    UserRotationId: 60 + tower.rotation,
    RegionTypeId: REGION,
    RotationLastUpdateUtc: stamp(start),
    UserRotationLastUpdateUtc: stamp(start),
    DurationMinutes: ROTATION / MINUTE_MS,
    SelectedDifficultyId: 2,
    MaxSeenDifficultyId: 2,
    AutoClimbMode: false,
    FeatureStatusId: 2,
    UnlockLevel: 40,
    StartGoldKeys: 10,
    StartSilverKeys: 10,
    Difficulties: LISTED.map(difficulty => readDifficulty(tower, difficulty, start)),
    Background: readBackground(background),
    Limitations: ['DOOM_TOWER_STAGE_INDICATOR_RAW: The stage indicator is published as the game keeps it.'],
    Error: null,
    KeyGrantPeriodUtc: stamp(lastMidnight(now)),
  }
}

const RUNNING = 1
const FINISHED = 2

/** The game shows all battles of its own here, whatever area they are fought in. */
function readBackground(background: BackgroundBattles | null): DoomTowerBackground {
  return {
    StateId: background ? (background.hasEnded ? FINISHED : RUNNING) : 0,
    RunId: background?.runId ?? null,
    FirstStageId: background?.stageIds[0] ?? null,
    LastStageId: background?.stageIds.at(-1) ?? null,
    CompletedBattles: background?.fought ?? null,
    WonBattles: background?.won ?? null,
    AutoClimb: background ? background.kind === 'climb' : null,
    Collectable: background ? background.hasEnded && !background.isCollected : null,
  }
}

function readDifficulty({ passed }: DoomTower, difficulty: Difficulty, start: number): DoomTowerDifficulty {
  const { floors, rooms } = passed[difficulty]
  const current = Math.min(floors + 1, FLOORS)
  const passedAt = (floor: number) => stamp(start + floor * HOUR_MS)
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
        HasBoss: hasBoss(floor),
        BossTypeId: hasBoss(floor) ? bossOf(floor) : null,
        Passed: floor <= floors,
        PassedAtUtc: floor <= floors ? passedAt(floor) : null,
      }
    }),
    Rooms: Array.from({ length: SECRET_ROOMS }, (_, index) => {
      const room = index + 1
      const floor = opensAt(room)
      const clearedAt = rooms[room]
      return {
        StageId: stageOf(difficulty, 800 + room),
        ChamberNumber: room,
        OpenStageId: stageOf(difficulty, floor),
        OpenStageFloor: floor,
        Unlocked: floor <= floors,
        Completed: clearedAt !== undefined,
        CompletedAtUtc: clearedAt === undefined ? null : stamp(clearedAt),
      }
    }),
  }
}
