export const HOUR_MS = 3_600_000

export function stamp(instant: number): string {
  return new Date(instant).toISOString()
}
