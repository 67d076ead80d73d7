import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import type { TimelineEntry } from '../pieces/timeline.tsx'
import { describeActionSummary, isWorthTelling } from './action-summaries.ts'
import { actionLabel, entryState } from './action-words.ts'
import { hasLastWord, isNoOpRun } from './run-narration.ts'
import { describeRunAlone } from './run-news.ts'

/** When they succeed, their units of work say all that came of them. */
const TOLD_BY_UNITS: ReadonlySet<ActionName> = new Set([
  'post-fight-gear-sell',
  'multibattle-rewards',
  'iron-twins-finish',
])

/** The lines that one run adds to the Actions log, in their order. Nothing stands there twice. */
export function runTimelineEntries(run: ActionRun, names?: ChampionNameTable | null): TimelineEntry[] {
  const { action, status, startedAt, finishedAt } = run
  const units = (run.summaries ?? []).filter(isWorthTelling).map(summary => ({
    iso: summary.at,
    text: describeActionSummary(summary, names),
    state: entryState(run, summary),
  }))
  if (status === 'running') {
    if (action === 'post-fight-gear-sell') return units
    return [{ iso: startedAt, text: `${actionLabel(action)} started.`, state: entryState(run) }, ...units]
  }
  const end = { iso: finishedAt ?? startedAt, text: describeRunAlone(run), state: entryState(run) }
  const isTold =
    status === 'succeeded' &&
    units.length > 0 &&
    (TOLD_BY_UNITS.has(action) || !hasLastWord(run) || units.some(({ text }) => text === end.text))
  return isTold || isNoOpRun(run) ? units : [...units, end]
}
