import views from '../navigation-views.json' with { type: 'json' }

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
const RECOVERY_ACTIVITY_SCREENS: ReadonlySet<string> = new Set(views.recoveryActivityScreens)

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

/** Whether a screen shows how a battle in front of the player ended. */
export function isBattleResult(contextClass: string): boolean {
  return RECOVERY_RESULTS.has(contextClass) || contextClass.startsWith('BattleFinish')
}
