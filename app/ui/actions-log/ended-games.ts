import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** A game that ended while its account was started */
export interface EndedGame {
  /** The observation session of the game */
  id: string
  identity: AccountIdentity
  /** Whose game it was */
  name: string
  iso: string
}

/** The operator may have been away, and the card is gone with the game: each stays until it was read. */
export function useEndedGames(clients: Client[] | undefined) {
  const [ended, setEnded] = useState<EndedGame[]>([])
  const known = useRef<Client[]>([])
  const onRead = useCallback((id: string) => setEnded(games => games.filter(game => game.id !== id)), [])
  useEffect(() => {
    if (!clients) return
    const gone = known.current.filter(({ sessionId }) => !clients.some(client => client.sessionId === sessionId))
    known.current = clients
    for (const { identity, sessionId: id, name } of gone)
      if (identity) void endOf(identity).then(iso => iso && setEnded(games => [{ id, identity, name, iso }, ...games]))
  }, [clients])
  // An account that is played again needs nobody.
  useEffect(() => {
    const isBack = ({ identity }: EndedGame) =>
      clients?.some(client => client.identity?.accountId === identity.accountId)
    for (const { id, identity } of ended.filter(isBack)) void endOf(identity).then(iso => iso === null && onRead(id))
  }, [clients, ended, onRead])
  return { ended, onRead }
}

/** Null for an account that was stopped before, or is started again. Without an answer of the core nothing is known. */
async function endOf(identity: AccountIdentity): Promise<string | null | undefined> {
  const status = await window.api.getAccountBotStatus(identity).catch(() => undefined)
  return status && (status.gameEndedAt ?? null)
}
