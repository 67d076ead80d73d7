import './timeline.css'
import type { ReactNode } from 'react'
import { formatClock } from '../words/figures.ts'
import type { State } from './state.tsx'

export interface TimelineEntry {
  iso: string
  text: string
  state: State
}

/** What happened, thing by thing. Its children are `TimelineThread`s. */
export function Timeline({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="timeline" role="log" aria-label={label}>
      {children}
    </div>
  )
}

/** Things that belong together hang on one thread. */
export function TimelineThread({ entries }: { entries: TimelineEntry[] }) {
  if (entries.length === 0) return null
  return (
    <ol>
      {entries.map(({ iso, text, state }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: nothing is ever put between two things that happened
        <li key={index} data-state={state}>
          <time dateTime={iso}>{formatClock(iso)}</time>
          <i aria-hidden="true" />
          <span className="cut" title={text}>
            {text}
          </span>
        </li>
      ))}
    </ol>
  )
}
