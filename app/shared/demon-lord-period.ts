import type { SnapshotEnvelope } from './snapshot/snapshot.ts'
import { DAY_IDENTITY_MAX_MS, HOUR_MS, instantOf, lastMidnight } from './time.ts'

/** The hour in which a period begins, as the window names it. */
export const DEMON_LORD_RESET_WINDOW = '10:00–11:00 UTC'

/** In milliseconds since the epoch. */
interface DemonLordPeriod {
  start: number
  /** No key is spent before the hour in which the period may start is over. */
  opensAt: number
  refresh: number
  /** The refresh, or the end of the latest period that this day can have. */
  until: number
}

/** The boss period that the snapshot shows, if it is the current one. It starts between 10:00 and 11:00 UTC. */
export function demonLordPeriod(snapshot: SnapshotEnvelope | null, now: number): DemonLordPeriod | null {
  const tracker = snapshot?.state.Account?.DemonLord
  if (!tracker || tracker.Error !== null || tracker.Difficulties.length === 0) return null
  const start = instantOf(tracker.StartTimeUtc)
  const refresh = instantOf(tracker.NextRefreshTimeUtc)
  const capturedAt = instantOf(snapshot.captured_utc)
  const earliest = lastMidnight(start) + 10 * HOUR_MS
  const opensAt = earliest + HOUR_MS
  const until = Math.min(refresh, earliest + DAY_IDENTITY_MAX_MS)
  const hasBegun = start >= earliest && start <= opensAt && start <= capturedAt && start <= now
  return hasBegun && capturedAt < until && now < until ? { start, opensAt, refresh, until } : null
}

/** Null when the current period was not read, never 0. */
export function demonLordKeysUsedToday(snapshot: SnapshotEnvelope | null, now: number): number | null {
  const tracker = snapshot?.state.Account?.DemonLord
  if (!tracker || !demonLordPeriod(snapshot, now)) return null
  return tracker.Difficulties.reduce((sum, { OwnAttack }) => sum + (OwnAttack?.SpentKeys ?? 0), 0)
}
