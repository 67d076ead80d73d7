import type { SummaryEvent } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import { arenaSummaries } from './arena-summaries.ts'
import { battleSummaries } from './battle-summaries.ts'
import { questSummaries } from './quest-summaries.ts'
import type { SummaryTeller } from './summary-teller.ts'

const tellers: Record<string, SummaryTeller> = { ...arenaSummaries, ...questSummaries, ...battleSummaries }

/** What one unit of a run’s work came to, in a sentence. */
export function describeActionSummary(summary: SummaryEvent, names?: ChampionNameTable | null): string {
  const { kind, raw } = summary
  if (kind === 'unknown')
    return String(raw).startsWith('summary|')
      ? 'Action summary unavailable. See technical details.'
      : `Unrecognized action summary: ${raw}`
  const tell = Object.hasOwn(tellers, kind) ? tellers[kind] : undefined
  return tell?.(summary, names) ?? 'Unrecognized action summary. See technical details.'
}

/** A look at new gear that sold nothing is no news. */
export function isWorthTelling({ kind, state }: SummaryEvent): boolean {
  return kind !== 'post-fight-gear' || state === 'sold'
}
