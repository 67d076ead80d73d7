import { useCallback, useEffect, useRef, useState } from 'react'
import type { Client } from '../feeds/workspace-mirror.ts'

/** A game that ended while its account was started */
export interface EndedGame {
  /** The observation session of the game */
  id: string
  /** Whose game it was */
  name: string
  iso: string
}

/** The operator may have been away, and the card is gone with the game: each stays until it was read. */
export function useEndedGames(clients: Client[] | undefined) {
  const [ended, setEnded] = useState<EndedGame[]>([])
  const known = useRef<Client[]>([])
  useEffect(() => {
    if (!clients) return
    const gone = known.current.filter(({ sessionId }) => !clients.some(client => client.sessionId === sessionId))
    known.current = clients
    for (const client of gone)
      void endOf(client).then(game => game && setEnded(games => [game, ...games.filter(({ id }) => id !== game.id)]))
  }, [clients])
  const onRead = useCallback((id: string) => setEnded(games => games.filter(game => game.id !== id)), [])
  return { ended, onRead }
}

/** Null for an account that was stopped before. Without an answer of the core nothing is claimed. */
async function endOf({ identity, sessionId: id, name }: Client): Promise<EndedGame | null> {
  const status = identity && (await window.api.getAccountBotStatus(identity).catch(() => null))
  return status?.gameEndedAt ? { id, name, iso: status.gameEndedAt } : null
}
