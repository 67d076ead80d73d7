import type { AccountIdentity } from '../../shared/observation.ts'

/** A game that the window has shown */
export interface ShownGame {
  /** Its observation session */
  id: string
  identity: AccountIdentity
  /** Whose game it is */
  name: string
}

const KEY = 'corva-games'

/** What the page before this one has shown last: a page can die, and the next one goes on from there. */
export function rememberedGames(): ShownGame[] {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? '[]')
  } catch {
    return []
  }
}

export function rememberGames(games: ShownGame[]): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(games))
  } catch {}
}
