import type { ObservedClientView } from '../../shared/observation.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { okSnapshot, sampleAgeMs } from '../words/client-status.ts'
import { formatAge } from '../words/figures.ts'
import { useTimed } from './clock.ts'

/** The core admits requests for an account only while its last read is younger than this. */
export const POLICY_FRESH_MS = 30_000
const CLOCK_SKEW_MS = 5000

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
  if (age < POLICY_FRESH_MS) return false
  const limit = POLICY_FRESH_MS / 1000
  return `last successful read was ${formatAge(age)} ago — the policy gate needs a read no older than ${limit}s`
}

function isCurrent(capturedUtc: string, sampledAt: string | null, now: number): boolean {
  const captureAge = now - Date.parse(capturedUtc)
  const sampledAhead = Date.parse(sampledAt ?? '') - now > CLOCK_SKEW_MS
  return captureAge >= -CLOCK_SKEW_MS && captureAge < POLICY_FRESH_MS && !sampledAhead
}
