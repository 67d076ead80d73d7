import { showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { liveArenaMatchViews } from './live-arena-readiness.ts'

const LOBBY = new Set(['LiveArenaDialogContext'])
const VILLAGE = new Set(['VillageContext'])
const VILLAGE_OR_ITS_FRAME = new Set([...VILLAGE, 'VillageHUDContext'])
const CHEST = new Set(['GachaChestOverlayContext'])

type Screens = Pick<SnapshotState, 'Views'>

/** A match, or the search for one, has the game to itself. */
export function liveArenaForeground(state: Pick<SnapshotState, 'Arena' | 'Views'>): boolean {
  const { LiveMatch: match, LiveLobby: lobby } = state.Arena ?? {}
  return Boolean(
    match?.Combat?.Active ||
      match?.MatchmakingInProgress ||
      lobby?.MatchmakingInProgress ||
      showsView(state, liveArenaMatchViews),
  )
}

export function liveArenaLobbyVisible(state: Screens): boolean {
  return showsView(state, LOBBY)
}

/** The game has left the village for good. */
export function liveArenaLobbyReady(state: Screens): boolean {
  return liveArenaLobbyVisible(state) && !showsView(state, VILLAGE_OR_ITS_FRAME)
}

export function liveArenaChestOverlayVisible(state: Screens): boolean {
  return liveArenaLobbyVisible(state) && showsView(state, CHEST)
}

/** No match goes on: not even one that is being loaded, which shows no screen of its own. */
export function hasLeftMatch(state: SnapshotState): boolean {
  return !liveArenaForeground(state) && (liveArenaLobbyVisible(state) || villageVisible(state))
}

export function villageVisible(state: Screens): boolean {
  return showsView(state, VILLAGE)
}
