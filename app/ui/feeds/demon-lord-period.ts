import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { DAY_MS, lastMidnight } from '../../shared/utc-days.ts'

export const DEMON_LORD_RESET_WINDOW = '10:00–11:00 UTC'

const HOUR_MS = 3_600_000

export interface DemonLordPeriod {
  /** In ms since the epoch */
  start: number
  refresh: number
}

/** The boss period that the snapshot shows, if it is the current one. It starts between 10:00 and 11:00 UTC. */
export function demonLordPeriod(snapshot: SnapshotEnvelope | null, now: number): DemonLordPeriod | null {
  const tracker = snapshot?.state.Account?.DemonLord
  if (!tracker || tracker.Error !== null || tracker.Difficulties.length === 0) return null
  const start = Date.parse(tracker.StartTimeUtc ?? '')
  const refresh = Date.parse(tracker.NextRefreshTimeUtc ?? '')
  const earliest = lastMidnight(start) + 10 * HOUR_MS
  const isCurrent =
    start >= earliest &&
    start <= earliest + HOUR_MS &&
    start <= Date.parse(snapshot.captured_utc) &&
    start <= now &&
    now < refresh &&
    now < earliest + DAY_MS + HOUR_MS
  return isCurrent ? { start, refresh } : null
}

/** Null when the current period was not read, never 0. */
export function demonLordKeysUsedToday(snapshot: SnapshotEnvelope | null, now: number): number | null {
  const tracker = snapshot?.state.Account?.DemonLord
  if (!tracker || !demonLordPeriod(snapshot, now)) return null
  return tracker.Difficulties.reduce((sum, { OwnAttack }) => sum + (OwnAttack?.SpentKeys ?? 0), 0)
}
