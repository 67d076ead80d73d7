import { HARD, NORMAL } from './settings/difficulty.ts'
import type { DoomTowerPolicy } from './settings/doom-tower.ts'
import type { DoomTowerFloor, DoomTowerState } from './snapshot/doom-tower.ts'

export function isRotationKnown({ StaticRotationId, UserRotationId, RegionTypeId }: DoomTowerState): boolean {
  return StaticRotationId !== null && UserRotationId !== null && RegionTypeId !== null
}

/** In which order keys go to the difficulties. */
export function difficultiesOf({ difficultyOrder }: Pick<DoomTowerPolicy, 'difficultyOrder'>): number[] {
  return difficultyOrder ?? [HARD, NORMAL]
}

export function floorsOf({ Difficulties }: DoomTowerState, difficultyId: number): DoomTowerFloor[] {
  return Difficulties.find(row => row.DifficultyId === difficultyId)?.Floors ?? []
}

/** The type ids of the bosses that the rotation names */
export function rotationBosses({ Difficulties }: DoomTowerState): number[] {
  const bosses = Difficulties.flatMap(row => row.Floors.map(({ BossTypeId }) => BossTypeId)).filter(id => id !== null)
  return [...new Set(bosses)].sort((one, other) => one - other)
}

/** The highest Hard floor on which the game lets the boss be repeated: it and the floor below it are passed. */
export function repeatableFloor(tower: DoomTowerState, boss: number): DoomTowerFloor | null {
  const passed = floorsOf(tower, HARD).filter(({ Passed }) => Passed)
  const [highest] = passed
    .filter(({ BossTypeId, Floor }) => BossTypeId === boss && passed.some(below => below.Floor === Floor - 1))
    .sort((one, other) => other.Floor - one.Floor)
  return highest ?? null
}
