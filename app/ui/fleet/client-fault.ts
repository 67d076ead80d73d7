import type { ObservedClientView } from '../../shared/observation.ts'
import { isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'

/** Why nothing can be told about a client’s game, in full; null when its reads are good or still to come. */
export function clientFault({ phase, error, result }: ObservedClientView): string | null {
  if (phase === 'error') return error?.message ?? 'Client attach failed.'
  if (result?.ok === false) return `${result.code}: ${result.message}`
  const state = okSnapshot(result)?.state
  if (!state || isValidated(state) || state.Status === 'waiting-for-game-module') return null
  return state.Detail ?? state.Status
}
