import { having, type Infer, integer, list, string } from '../../shared/shape.ts'
import { keep, readKept } from './kept.ts'

const shownGame = having({
  /** Its observation session */
  id: string,
  identity: having({ pid: integer, sessionId: string, accountId: integer }),
  /** Whose game it is */
  name: string,
})

/** A game that the window has shown */
export type ShownGame = Infer<typeof shownGame>

const KEY = 'corva-games'

/** What the page before this one has shown last: a page can die, and the next one goes on from there. */
export const rememberedGames = (): ShownGame[] => readKept(KEY, list(shownGame)) ?? []

export const rememberGames = (games: ShownGame[]): void => keep(KEY, games)
