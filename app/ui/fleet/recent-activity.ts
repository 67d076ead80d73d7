import type { ActionRun } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import { describeNews, describeRunAlone, newestFirst, newsOf } from '../words/run-news.ts'

export interface RecentActivityEntry {
  id: string
  iso: string
  text: string
}

const SHOWN = 3

/** What the account’s finished runs came to, the newest first. */
export function recentActivity(runs: ActionRun[], names?: ChampionNameTable | null): RecentActivityEntry[] {
  const news = newestFirst(runs.filter(run => run.status !== 'running').flatMap(newsOf))
  return news.slice(0, SHOWN).map(entry => ({
    id: entry.id,
    iso: entry.iso,
    text: entry.summary ? describeNews(entry, names) : describeRunAlone(entry.run),
  }))
}
