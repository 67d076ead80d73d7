/** The fortress of each UTC weekday, from Sunday on */
const ROTATION = [213, 211, 212, 214, 213, 212, 214]
const AFFINITIES: Record<number, string> = { 211: 'Void', 212: 'Spirit', 213: 'Magic', 214: 'Force' }

export function ironTwinsRotationFor(now: number): { region: number; affinity: string } | null {
  const region = ROTATION[new Date(now).getUTCDay()]
  return region === undefined ? null : { region, affinity: AFFINITIES[region] ?? '' }
}
