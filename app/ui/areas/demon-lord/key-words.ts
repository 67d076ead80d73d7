import { demonLordPeriod } from '../../../shared/demon-lord-period.ts'
import type { ObservedClientView } from '../../../shared/observation.ts'
import { resource } from '../../../shared/resources.ts'
import { accountOf, okSnapshot, resourceAmount } from '../../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../../shared/snapshot/snapshot.ts'
import { instantOf, MINUTE_MS } from '../../../shared/time.ts'
import { STALE_SAMPLE_MS, sampleAgeMs } from '../../words/client-status.ts'
import { formatCountdown, twoDigits } from '../../words/figures.ts'

/** When the next key is there; null while that is not known. */
export function demonLordNextKeyCountdown(snapshot: SnapshotEnvelope | null, now: number): string | null {
  const account = snapshot?.state.Account
  const tracker = account?.DemonLord
  const keys = resourceAmount(account, resource.demonLordKey)
  if (!tracker || tracker.Error !== null || keys === null || tracker.MaxBossKeys === null) return null
  if (!(captureAge(snapshot, now) <= STALE_SAMPLE_MS)) return null
  if (keys >= tracker.MaxBossKeys) return 'At cap'
  const left = instantOf(tracker.NextKeyAtUtc) - now
  return left > 0 ? formatCountdown(left) : null
}

/** Such as "20h 38m"; null outside a proven boss period. */
export function demonLordResetCountdown(snapshot: SnapshotEnvelope | null, now: number): string | null {
  const period = demonLordPeriod(snapshot, now)
  if (!period) return null
  const minutes = Math.ceil((period.refresh - now) / MINUTE_MS)
  return `${Math.floor(minutes / 60)}h ${twoDigits(minutes % 60)}m`
}

/** Why a low-damage hold cannot be acknowledged now; null when it can. */
export function demonLordReviewGate(client: ObservedClientView, demo: boolean, now: number): string | null {
  const { phase, result } = client
  if (demo) return 'Acknowledgement is unavailable in fixture demo mode.'
  if (phase === 'detached') return 'Client is detached — wait for the observer to reconnect before acknowledging.'
  if (phase !== 'attached') return `Client is ${phase} — wait for an attached read before acknowledging.`
  if (!result?.ok) return 'Latest client read failed — wait for a valid snapshot before acknowledging.'
  if (!accountOf(result)) return 'No observed account snapshot is available to acknowledge.'
  const age = Math.max(sampleAgeMs(client, now) ?? Number.NaN, captureAge(okSnapshot(result), now))
  if (age <= STALE_SAMPLE_MS) return null
  return 'Client read is stale — wait for a fresh snapshot before acknowledging.'
}

/** NaN, with which no comparison holds, when the time is unknown */
function captureAge(snapshot: SnapshotEnvelope | null, now: number): number {
  return now - instantOf(snapshot?.captured_utc)
}
