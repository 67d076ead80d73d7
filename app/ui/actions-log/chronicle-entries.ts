import type { ActionRun } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import type { ClientEvent } from '../../shared/observation.ts'
import type { State } from '../pieces/state.tsx'
import { isWorthTelling } from '../words/action-summaries.ts'
import { actionLabel, entryState, fightResult, isHeld, runStatusLabel } from '../words/action-words.ts'
import { isNoOpRun } from '../words/run-narration.ts'
import { describeNews, endOf, type News, newestFirst, newsOf } from '../words/run-news.ts'
import type { EndedGame } from './ended-games.ts'

/** One line of the Chronicle: something of a run, or what the gear sync had to say. */
export type ChronicleEntry = News | Notice

interface Notice extends Pick<News, 'id' | 'iso' | 'time'> {
  notice: EntryWords
}

/** An account that is no longer played, though it was meant to be. It stands first, whomever the rest is about. */
export function alarmOf({ id, name, iso }: EndedGame): Notice {
  const message = `${name} is no longer played: its game has ended.`
  return { id, iso, time: Date.parse(iso), notice: { label: 'Game', status: 'ended', state: 'error', message } }
}

export const CHRONICLE_FILTERS = ['All', 'Wins', 'Holds', 'Errors'] as const
export type ChronicleFilter = (typeof CHRONICLE_FILTERS)[number]

/** Everything that can be told of an account, the newest first. */
export function chronicleEntries(runs: ActionRun[], gearSync: ClientEvent | null): ChronicleEntry[] {
  const notices = gearSync ? [noticeOf(gearSync)] : []
  return newestFirst<ChronicleEntry>([...notices, ...runs.filter(isTold).flatMap(entriesOf)])
}

/** A look at new gear is told when it has sold some. */
function isTold(run: ActionRun): boolean {
  return run.action !== 'post-fight-gear-sell' || (run.status !== 'running' && !isNoOpRun(run))
}

/** A run that went wrong is told beside what it had done until then. */
function entriesOf(run: ActionRun): News[] {
  const news = newsOf(run).filter(({ summary }) => !summary || isWorthTelling(summary))
  const wentWrong = !['running', 'succeeded'].includes(run.status)
  return run.summaries?.length && wentWrong ? [...news, endOf(run)] : news
}

function noticeOf({ at, accountId, message }: ClientEvent): Notice {
  const notice = { label: 'Gear sync', status: 'notice', state: 'notice', message } as const
  return { id: `gear-sync:${accountId}`, iso: at, time: Date.parse(at) || 0, notice }
}

const filters: Record<ChronicleFilter, (news: News) => boolean> = {
  All: () => true,
  Wins: ({ run, summary }) => (summary ? fightResult(summary) === 'win' : hasWon(run)),
  Holds: ({ run, summary }) => !summary && (run.status === 'uncertain' || isHeld(run)),
  Errors: ({ run, summary }) => !summary && run.status === 'failed',
}

export function filterEntries(entries: ChronicleEntry[], filter: ChronicleFilter): ChronicleEntry[] {
  return filter === 'All' ? entries : entries.filter(entry => !('notice' in entry) && filters[filter](entry))
}

function hasWon({ outcome }: ActionRun): boolean {
  return (
    outcome !== undefined &&
    'result' in outcome &&
    'battleResult' in outcome.result &&
    outcome.result.battleResult === 'win'
  )
}

interface EntryWords {
  label: string
  status: string
  state: State
  message: string
}

export function describeEntry(entry: ChronicleEntry, names: ChampionNameTable | null | undefined): EntryWords {
  if ('notice' in entry) return entry.notice
  const { run, summary } = entry
  const result = summary && fightResult(summary)
  return {
    label: actionLabel(run.action),
    status: result ?? runStatusLabel(run),
    // The sign goes with the word.
    state: entryState(run, result ? summary : null),
    message: describeNews(entry, names),
  }
}

/** For whoever wants to see behind the words */
export function technicalDetails({ run, summary }: News): string {
  return [run.id, run.action, summary ? JSON.stringify(summary, null, 2) : run.output].filter(Boolean).join('\n')
}
