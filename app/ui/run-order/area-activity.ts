import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { areas } from '../../shared/areas.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { type AccountHold, holdOn, operatorHold } from '../words/account-holds.ts'

/** What goes on in an area. */
interface AreaActivityFlags {
  /** A command runs. */
  foreground: boolean
  /** The game fights on by itself. */
  background: boolean
  /** What keeps it back until the operator sees to it; null while nothing does */
  hold: AccountHold | null
}

interface AreaFacts {
  area: RunOrderArea
  /** The account’s running commands */
  running: ActionRun[]
  account: SnapshotAccount | null
  routine: RoutineStatus | null
}

export function areaActivityState({ area, running, account, routine }: AreaFacts): AreaActivityFlags {
  const actions: readonly ActionName[] = areas[area].actions
  const [action] = actions
  const badge = routine?.activities[area]
  return {
    foreground: running.some(run => actions.includes(run.action)),
    background: routine?.backgroundAction
      ? actions.some(action => action === routine.backgroundAction)
      : area === 'Doom Tower' && climbsByItself(account),
    hold: action && badge ? (holdOn(routine, actions) ?? operatorHold({ action, ...badge })) : null,
  }
}

/** The slot of the tower also holds battles of other areas: only the stage tells. */
function climbsByItself(account: SnapshotAccount | null): boolean {
  const tower = account?.DoomTower
  if (tower?.Background?.StateId !== 1) return false
  const { FirstStageId } = tower.Background
  return tower.Difficulties.some(({ Floors }) => Floors.some(({ StageId }) => StageId === FirstStageId))
}
