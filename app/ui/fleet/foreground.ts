import { ACTIVE_BATTLE_VIEWS, RECOVERY_RESULTS } from '../../shared/navigation-views.ts'
import { activeScreens, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** What the game shows in front, as far as a card tells it. Null while its screens are unread. */
export interface Foreground {
  battle: boolean
  arenaResults: boolean
  results: boolean
}

const OTHER_RESULTS = new Set(['BattleFinishDoomTowerDialogContext', 'BattleFinishFoggyForestDialogContext'])
/** The battle itself stays visible behind its results. */
const BEHIND_RESULTS = 'ClientBattleViewContext'

export function readForeground({ result }: Client): Foreground | null {
  const state = okSnapshot(result)?.state
  if (!state || state.ViewsError !== null) return null
  const shown = activeScreens(state)
  const arenaResults = shown.some(view => RECOVERY_RESULTS.has(view))
  const results = arenaResults || shown.some(view => OTHER_RESULTS.has(view))
  const battle = shown.some(view => ACTIVE_BATTLE_VIEWS.has(view) && !(results && view === BEHIND_RESULTS))
  return { battle, arenaResults, results }
}
