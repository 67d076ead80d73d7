import views from '../navigation-views.json' with { type: 'json' }
import type { SnapshotState } from './snapshot/snapshot.ts'
import type { ViewIdentity } from './snapshot/views.ts'

/** A battle is running. */
export const ACTIVE_BATTLE_VIEWS: ReadonlySet<string> = new Set(views.activeBattles)
/** The result of a battle, from which the way leads back to the Bastion. */
export const RECOVERY_RESULTS: ReadonlySet<string> = new Set(views.recoveryResults)
export const RECOVERY_OVERLAYS: ReadonlySet<string> = new Set(views.recoveryOverlays)
/** Offers and news that the game shows on its own account. */
export const POPUP_CLEANUP_OVERLAYS: ReadonlySet<string> = new Set(views.popupCleanupOverlays)
/** Menus that can be left at any time. */
export const RECOVERY_IDLE_SCREENS: ReadonlySet<string> = new Set(views.recoveryIdleScreens)
/** The screens of areas that are played from there. */
export const RECOVERY_ACTIVITY_SCREENS: ReadonlySet<string> = new Set(views.recoveryActivityScreens)

/** Everything from which the way back to the Bastion is known. */
export const RECOVERY_SCREENS: ReadonlySet<string> = new Set(
  [
    RECOVERY_OVERLAYS,
    POPUP_CLEANUP_OVERLAYS,
    RECOVERY_RESULTS,
    RECOVERY_IDLE_SCREENS,
    RECOVERY_ACTIVITY_SCREENS,
  ].flatMap(classes => [...classes]),
)

export function isActiveView({ State, Visibility }: ViewIdentity): boolean {
  return State === 1 && Visibility === 1
}

/** The screens in front of the player, in the game's order; none where they could not be read. */
export function activeViews({ Views }: Pick<SnapshotState, 'Views'>): ViewIdentity[] {
  return Views?.filter(isActiveView) ?? []
}

/** Whether one of these screens is in front of the player. */
export function showsView(state: Pick<SnapshotState, 'Views'>, classes: ReadonlySet<string>): boolean {
  return Boolean(state.Views?.some(view => isActiveView(view) && classes.has(view.ContextClass)))
}
