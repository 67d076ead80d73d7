import type { ActionRun } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import type { TimelineEntry } from '../pieces/timeline.tsx'
import { describeActionSummary, isWorthTelling } from './action-summaries.ts'
import { actionLabel, entryState } from './action-words.ts'
import { describeRun, hasLastWord, isNoOpRun } from './run-narration.ts'

/** The lines that one run adds to the Actions log, in their order. */
export function runTimelineEntries(run: ActionRun, names?: ChampionNameTable | null): TimelineEntry[] {
  const { action, status, startedAt, finishedAt } = run
  const isGearSale = action === 'post-fight-gear-sell'
  const units = (run.summaries ?? []).filter(isWorthTelling).map(summary => ({
    iso: summary.at,
    text: describeActionSummary(summary, names),
    state: entryState(run, summary),
  }))
  if (status === 'running') {
    if (isGearSale) return units
    return [{ iso: startedAt, text: `${actionLabel(action)} started.`, state: entryState(run) }, ...units]
  }
  const isTold = status === 'succeeded' && units.length > 0 && (isGearSale || !hasLastWord(run))
  if (isTold || isNoOpRun(run)) return units
  return [
    ...units,
    {
      iso: finishedAt ?? startedAt,
      text: run.outcome && 'result' in run.outcome ? describeRun(run) : `${actionLabel(action)}: ${describeRun(run)}`,
      state: entryState(run),
    },
  ]
}
