import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { liveArenaMatchViews } from './live-arena-readiness.ts'

const LOBBY = 'LiveArenaDialogContext'
const VILLAGE = ['VillageContext', 'VillageHUDContext']
const CHEST = 'GachaChestOverlayContext'

type Screens = Pick<SnapshotState, 'Views'>

/** A match, or the search for one, has the game to itself. */
export function liveArenaForeground({ Arena, Views }: Pick<SnapshotState, 'Arena' | 'Views'>): boolean {
  const { LiveMatch: match, LiveLobby: lobby } = Arena ?? {}
  return Boolean(
    match?.Combat?.Active ||
      match?.MatchmakingInProgress ||
      lobby?.MatchmakingInProgress ||
      shows({ Views }, ...liveArenaMatchViews),
  )
}

export function liveArenaLobbyVisible(state: Screens): boolean {
  return shows(state, LOBBY)
}

/** The game has left the village for good. */
export function liveArenaLobbyReady(state: Screens): boolean {
  return liveArenaLobbyVisible(state) && !shows(state, ...VILLAGE)
}

export function liveArenaChestOverlayVisible(state: Screens): boolean {
  return liveArenaLobbyVisible(state) && shows(state, CHEST)
}

function shows({ Views }: Screens, ...classes: string[]): boolean {
  return Boolean(Views?.some(view => view.State === 1 && view.Visibility === 1 && classes.includes(view.ContextClass)))
}
