import { formatCount } from '../../words/figures.ts'

export interface ArenaBattle {
  id: string
  /** The engine’s own word */
  result: string
  opponent: string
  clan: string | undefined
  power: number | null
  /** Type ids of the opponent’s champions, team by team */
  teams: number[][]
  startedAt: string
  finishedAt: string | null
}

export function battleSummary(battles: Pick<ArenaBattle, 'result'>[]): string {
  const count = (...results: string[]) => battles.filter(({ result }) => results.includes(result)).length
  const notExecuted = count('not-executed')
  return [
    `${count('win')} wins`,
    `${count('loss')} losses / ${count('draw')} draws`,
    `${count('pending', 'unknown')} pending or unknown`,
    ...(notExecuted > 0 ? [`${notExecuted} not executed`] : []),
    `${battles.length} recorded`,
  ].join(' · ')
}

const compact = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 })

/** Such as "1.23M", "1.5K" or "999" */
export function formatCompactPower(power: number | null): string {
  if (power === null) return '—'
  if (power >= 1_000_000) return `${compact.format(power / 1_000_000)}M`
  return power >= 1000 ? `${compact.format(power / 1000)}K` : formatCount(power)
}

/** The type ids in a row of the engine’s, which nobody has checked */
export function championsIn(team: unknown): number[] {
  return Array.isArray(team) ? team.filter(typeId => Number.isInteger(typeId) && typeId > 0) : []
}
