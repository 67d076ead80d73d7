import type { ObservedClientView } from '../../shared/observation.ts'
import { isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'
import { instantOf, MINUTE_MS } from '../../shared/time.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** Why nothing can be told about a client’s game, in full; null when its reads are good or still to come. */
export function clientFault({ phase, error, result }: ObservedClientView): string | null {
  if (phase === 'error') return error?.message ?? 'Client attach failed.'
  if (result?.ok === false) return `${result.code}: ${result.message}`
  const state = okSnapshot(result)?.state
  if (!state || isValidated(state) || state.Status === 'waiting-for-game-module') return null
  return state.Detail ?? state.Status
}

/** Whether a game has gone unread for so long that somebody must see to it */
export function isUnread({ readAt, result, events }: Client, now: number): boolean {
  // One that this page has never seen answer counts from when it was found.
  const since = readAt ?? (result === null ? events.at(-1)?.at : null)
  return now - instantOf(since) > MINUTE_MS
}

/** What keeps an account from being read. A game that hangs is only heard of now and then: its last failure counts. */
export function accountFault(client: Client, now: number): string | null {
  const fault = clientFault(client)
  if (fault !== null || !isUnread(client, now)) return fault
  const { events, readAt } = client
  const failure = events.find(({ kind, at }) => kind === 'error' && at > (readAt ?? ''))
  return failure?.message ?? 'The game does not answer.'
}

/** Failures of the engine, in as many words as a card has room for */
export const FAULTS_IN_SHORT: Record<string, string> = {
  ENGINE_CONNECT_REFUSED: 'Engine silent',
  ENGINE_BAD_RESPONSE: 'Engine unreadable',
  ENGINE_SCHEMA_INVALID: 'Engine unreadable',
  ENGINE_API_VERSION_MISMATCH: 'Engine and Corvane differ',
  ENGINE_SPAWN_EXIT: 'Engine not started',
  ENGINE_SPAWN_NO_READY_LINE: 'Engine not started',
}

export function faultInShort(fault: string, { error, readAt }: Client): string {
  const [, code = '', message = fault] = /^([A-Z_]+): (.*)$/s.exec(fault) ?? []
  const reason = FAULTS_IN_SHORT[error?.code ?? code] ?? message.replace(/\.$/, '')
  return readAt ? `${reason}, last read ${readAt}` : reason
}
