import type { ObservedClientView } from '../../shared/observation.ts'
import { accountOf, isValidated, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { ReadCapabilityStatus } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import { formatAge } from './figures.ts'

/** A client's last read is stale when it is older than this. */
export const STALE_SAMPLE_MS = 5000

export interface ClientStatusBadge {
  tone: 'ok' | 'warn' | 'error'
  label: string
  /** The values on screen come from an old or missing read. */
  stale: boolean
}

export const CAPABILITY_STATUS_LABELS: Record<ReadCapabilityStatus, string> = {
  available: 'available in this sample',
  inactive: 'inactive — no current value',
  unsupported: 'unsupported — no reader mapped',
  error: 'error',
}

export function describeClientStatus(client: ObservedClientView, now: number): ClientStatusBadge {
  if (client.phase === 'spawning') return badge('warn', 'spawning')
  if (client.phase === 'detached') return badge('warn', 'engine detached', true)
  if (client.phase === 'error') return badge('error', 'spawn failed')
  if (client.result?.ok === false) return badge('error', client.result.code)
  const snapshot = okSnapshot(client.result)
  if (!snapshot) return badge('warn', 'no snapshot yet')
  const age = sampleAgeMs(client, now)
  if (age === null) return badge('warn', 'sampled at unknown time', true)
  if (age > STALE_SAMPLE_MS) return badge('warn', `stale · ${formatAge(age)} old`, true)
  if (isValidated(snapshot.state)) return badge('ok', 'reading')
  const status = snapshot.state.Status
  return badge(status === 'waiting-for-game-module' ? 'warn' : 'error', status.replaceAll('-', ' '))
}

function badge(tone: ClientStatusBadge['tone'], label: string, stale = false): ClientStatusBadge {
  return { tone, label, stale }
}

/** Null when the time of the last read is unknown; a read from the future has age 0. */
export function sampleAgeMs(client: Pick<ObservedClientView, 'sampledAt'>, now: number): number | null {
  const sampledAt = instantOf(client.sampledAt)
  return Number.isNaN(sampledAt) ? null : Math.max(0, now - sampledAt)
}

export function clientDisplayName(client: Pick<ObservedClientView, 'pid' | 'result'>): string {
  return accountOf(client.result)?.DisplayName || `Raid ${client.pid}`
}
