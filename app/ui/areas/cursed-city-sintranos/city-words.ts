import type { CursedCityStatus } from '../../../shared/cursed-city-status.ts'

/** Such as "12/40 cleared · 0 open · 3/3 Eclipse Keys · Amius defeated" */
export function describeProgress(row: CursedCityStatus['difficulties'][number] | undefined): string {
  if (!row) return 'Clears unknown'
  const { cleared, total, open, eclipseKeys, amiusCleared, held } = row
  return [
    cleared === null ? 'Clears unknown' : `${cleared}/${total} cleared`,
    open !== null && `${open} open`,
    eclipseKeys !== null && `${eclipseKeys}/3 Eclipse Keys`,
    amiusCleared && 'Amius defeated',
    held && `${held} held`,
  ]
    .filter(Boolean)
    .join(' · ')
}
