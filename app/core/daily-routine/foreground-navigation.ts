import type { ActionRun } from '../../shared/action-runs.ts'
import {
  ACTIVE_BATTLE_VIEWS,
  POPUP_CLEANUP_OVERLAYS,
  RECOVERY_IDLE_SCREENS,
  RECOVERY_OVERLAYS,
  RECOVERY_RESULTS,
} from '../../shared/navigation-views.ts'
import type { RoutineSelection, Why } from '../../shared/routine.ts'
import { activeScreens } from '../../shared/snapshot/reading.ts'
import { liveArenaMatchViews } from '../live-arena/live-arena-readiness.ts'
import { withheldByHold } from '../runs/operation-hold-scope.ts'
import { AREA_RESULTS, DOOM_TOWER_FINISH } from './area-screens.ts'
import type { RoutineFacts } from './routine-facts.ts'
import { AWAITS, GOES_ON, readyTask, refused } from './routine-tasks.ts'
import { retryWait } from './task-waits.ts'

const CLASSIC_ARENA_FINISH = 'BattleFinishArenaDialogContext'

/** Bosses that only the operator fights. */
const weeklyClanBosses = [
  {
    name: 'Hydra',
    selection: 'HeroesSelectionHydraDialogContext',
    results: ['BattleFinishAllianceHydraDialogContext', 'QuickBattleFinishHydraOverlayContext'],
  },
  {
    name: 'Chimera',
    selection: 'HeroesSelectionChimeraDialogContext',
    results: ['BattleFinishAllianceChimeraDialogContext', 'QuickBattleFinishChimeraOverlayContext'],
  },
]

export const WEEKLY_CLAN_BOSS_VIEWS = weeklyClanBosses.flatMap(({ selection, results }) => [selection, ...results])

/** What must be left or waited for before any area; null when nothing is in the way. */
export function routineNavigationSelection(facts: RoutineFacts): RoutineSelection | null {
  const views = activeScreens(facts.state)
  if (views.some(view => liveArenaMatchViews.has(view)))
    return refused(['waiting for the foreground Live Arena match to finish', AWAITS.match], GOES_ON)
  const boss = weeklyClanBosses.find(({ results }) => results.some(result => views.includes(result)))
  if (hasBattle(views, boss !== undefined)) return refused('a foreground battle is still running')
  if (boss)
    return refused(
      [
        `Finish the ${boss.name} result in Raid to continue. Weekly Clan Boss automation is disabled.`,
        `close the ${boss.name} result in Raid`,
      ],
      GOES_ON,
    )
  if (views.includes(DOOM_TOWER_FINISH)) return leaveTowerResult(facts)
  if (views.some(view => AREA_RESULTS.has(view))) return null
  const screen = screenToLeave(views)
  if (screen)
    return returnToBastion(facts, {
      cause: `return to Bastion from ${screen}`,
      waiting: [`waiting for ${screen} to clear`, 'waits for a screen of Raid to close'],
    })
  return hasUnknownTowerResult(facts.runs.session) ? towerReconciliation(facts) : null
}

/** The way back to the Bastion, or a wait for the next try. */
export function returnToBastion(
  facts: RoutineFacts,
  { cause, waiting }: { cause: string; waiting: Why },
): RoutineSelection {
  const task = readyTask('return-bastion', { cause })
  const wait = retryWait(task, facts, waiting)
  return wait ? refused(wait, GOES_ON) : { ...task, skipped: [] }
}

/** The result screen of some battles keeps parts of the battle behind it for a while. */
function hasBattle(views: string[], isBossResult: boolean): boolean {
  const isResult = [DOOM_TOWER_FINISH, CLASSIC_ARENA_FINISH, ...AREA_RESULTS].some(view => views.includes(view))
  const leftovers = isBossResult ? ['ClientBattleViewContext', 'BattleHUDContext'] : ['ClientBattleViewContext']
  const isLeftover = (view: string) => (isBossResult || isResult) && leftovers.includes(view)
  return views.some(view => ACTIVE_BATTLE_VIEWS.has(view) && !isLeftover(view))
}

function screenToLeave(views: string[]): string | undefined {
  return (
    views.find(view => RECOVERY_OVERLAYS.has(view) || POPUP_CLEANUP_OVERLAYS.has(view)) ??
    views.find(view => RECOVERY_RESULTS.has(view)) ??
    views.find(view => RECOVERY_IDLE_SCREENS.has(view))
  )
}

function leaveTowerResult(facts: RoutineFacts): RoutineSelection {
  const reconciliation = towerReconciliation(facts)
  if (reconciliation) return reconciliation
  const waiting = 'waiting for a fresh Doom Tower finish observation'
  // A look at it that did not close it must not keep the account there.
  const wasSeen = lastTowerRun(facts.runs.session)?.action === 'doom-tower-reconcile'
  return wasSeen
    ? returnToBastion(facts, { cause: `return to Bastion from ${DOOM_TOWER_FINISH}`, waiting })
    : refused(waiting, GOES_ON)
}

function towerReconciliation(facts: RoutineFacts): RoutineSelection | null {
  const task = readyTask('doom-tower-reconcile', { cause: 'reconcile the Doom Tower boss from the current game state' })
  return withheldByHold(task, facts.holdKeys) || retryWait(task, facts) ? null : { ...task, skipped: [] }
}

const towerDoubts = ['DOOM_TOWER_BOSS_UNKNOWN:', 'DOOM_TOWER_ACK_UNKNOWN:', 'DOOM_TOWER_SPEND_UNKNOWN:']

/** Whether the last boss of the tower was left without a known end, and nobody has looked at it since. */
function hasUnknownTowerResult(runs: readonly ActionRun[]): boolean {
  const last = lastTowerRun(runs)
  const isDoubtful = last?.action === 'doom-tower-progression' && last.status === 'uncertain'
  return isDoubtful && towerDoubts.some(doubt => last.output.includes(doubt))
}

function lastTowerRun(runs: readonly ActionRun[]): ActionRun | undefined {
  return runs.findLast(({ action }) => action === 'doom-tower-progression' || action === 'doom-tower-reconcile')
}
