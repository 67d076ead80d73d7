import { createContext } from 'react'
import type { ObservedClientView } from '../../shared/observation.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { CLOCK_TOLERANCE_MS, DAILY_POLICY_FRESH_MS, instantOf, isFreshTime } from '../../shared/time.ts'
import { sampleAgeMs } from '../words/client-status.ts'
import { formatAge } from '../words/figures.ts'
import { useTimed } from './window-clock.ts'

/** Whether the core can read the account whose editor is shown. */
export const IsReadContext = createContext(true)

/** Why the settings of an account cannot be read or saved right now; nothing when they can. */
export function usePolicyGate(client: ObservedClientView): string[] {
  const reasons = useTimed(now => policyGateReasons(client, okSnapshot(client.result), now).join('\n'))
  return reasons ? reasons.split('\n') : []
}

/** What the core would object to, told before it is asked. */
export function policyGateReasons(
  client: ObservedClientView,
  snapshot: SnapshotEnvelope | null,
  now: number,
): string[] {
  const attached = client.phase === 'attached'
  const phase = !attached && `observer is "${client.phase}", not attached`
  if (!snapshot) return reasons(phase, 'no contract-validated snapshot yet')
  return reasons(
    phase,
    staleSample(sampleAgeMs(client, now)),
    !snapshot.state.Account && 'account unidentified in this snapshot',
    !isCurrent(snapshot.captured_utc, client.sampledAt, now) && 'waiting for a fresh snapshot',
    snapshot.pid !== client.pid && 'snapshot belongs to a different client',
  )
}

function reasons(...found: (string | false)[]): string[] {
  return found.filter(reason => reason !== false)
}

function staleSample(age: number | null): string | false {
  if (age === null) return 'last read sampled at unknown time'
  if (age < DAILY_POLICY_FRESH_MS) return false
  const limit = DAILY_POLICY_FRESH_MS / 1000
  return `last successful read was ${formatAge(age)} ago — the policy gate needs a read no older than ${limit}s`
}

function isCurrent(capturedUtc: string, sampledAt: string | null, now: number): boolean {
  const sampledAhead = instantOf(sampledAt) - now > CLOCK_TOLERANCE_MS
  return isFreshTime(capturedUtc, now) && !sampledAhead
}
