export function stamp(instant: number): string {
  return new Date(instant).toISOString()
}
