import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import { describeActionSummary } from './action-summaries.ts'
import { actionLabel } from './action-words.ts'
import { describeRun, isNoOpRun, namesItself } from './run-narration.ts'

/** One thing that a run has to tell: a unit of its work, or its own end. */
export interface News {
  id: string
  iso: string
  time: number
  run: ActionRun
  summary: SummaryEvent | null
}

/** What came of a run: its units of work, or itself where it has none. A run that changed nothing has no news. */
export function newsOf(run: ActionRun): News[] {
  if (!run.summaries?.length) return isNoOpRun(run) ? [] : [endOf(run)]
  return run.summaries.map((summary, index) => ({
    id: `${run.id}:${index}`,
    iso: summary.at,
    time: Date.parse(summary.at) || endOf(run).time,
    run,
    summary,
  }))
}

export function endOf(run: ActionRun): News {
  const iso = run.finishedAt ?? run.startedAt
  return { id: run.id, iso, time: Date.parse(iso) || Date.parse(run.startedAt) || 0, run, summary: null }
}

/** Of two things of the same time, the one listed first. */
export function newestFirst<Told extends Pick<News, 'time'>>(news: Told[]): Told[] {
  return news.sort((one, other) => other.time - one.time)
}

/** The end of a run for places that don’t say what it was about: the activity is named where the sentence doesn’t. */
export function describeRunAlone(run: ActionRun): string {
  const sentence = describeRun(run)
  return namesItself(run) ? sentence : `${actionLabel(run.action)}: ${sentence}`
}

export function describeNews({ run, summary }: News, names?: ChampionNameTable | null): string {
  return summary ? describeActionSummary(summary, names) : describeRun(run)
}
