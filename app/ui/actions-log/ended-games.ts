import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountIdentity } from '../../shared/observation.ts'
import { useSteady } from '../feeds/keyed.ts'
import { rememberedGames, rememberGames, type ShownGame } from '../feeds/shown-games.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** A game that ended while its account was started */
export interface EndedGame extends ShownGame {
  iso: string
}

/** The operator may have been away, and the card is gone with the game: each stays until it was read. */
export function useEndedGames(clients: Client[] | undefined) {
  const [ended, setEnded] = useState<EndedGame[]>([])
  const running = useSteady(clients?.flatMap(gameOf))
  const known = useRef<ShownGame[]>(undefined)
  const onRead = useCallback((id: string) => setEnded(games => games.filter(game => game.id !== id)), [])
  useEffect(() => {
    if (!running) return
    const gone = (known.current ?? rememberedGames()).filter(({ id }) => !running.some(game => game.id === id))
    known.current = running
    for (const game of gone)
      void endOf(game.identity).then(iso => iso && setEnded(games => [{ ...game, iso }, ...games]))
  }, [running])
  useEffect(() => {
    if (running) rememberGames([...ended, ...running])
  }, [running, ended])
  // An account that is played again needs nobody.
  useEffect(() => {
    const isBack = ({ identity }: EndedGame) =>
      clients?.some(client => client.identity?.accountId === identity.accountId)
    for (const { id, identity } of ended.filter(isBack)) void endOf(identity).then(iso => iso === null && onRead(id))
  }, [clients, ended, onRead])
  return { ended, onRead }
}

function gameOf({ sessionId: id, identity, name }: Client): ShownGame[] {
  return identity ? [{ id, identity, name }] : []
}

/** Null for an account that was stopped before, or is started again. Without an answer of the core nothing is known. */
async function endOf(identity: AccountIdentity): Promise<string | null | undefined> {
  const status = await window.api.getAccountBotStatus(identity).catch(() => undefined)
  return status && (status.gameEndedAt ?? null)
}
