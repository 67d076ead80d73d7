import { Popover } from '../pieces/popover.tsx'
import { formatClock } from '../words/figures.ts'
import type { FleetCardSummary } from './card-summary.ts'
import type { RecentActivityEntry } from './recent-activity.ts'

/** What the account does now, with the battles behind it where there is no room for a line of their own. */
export function WorkLine({ summary, inline }: { summary: FleetCardSummary; inline: boolean }) {
  const { pid, currentWork, backgroundWork, pause } = summary
  const behind = inline ? backgroundWork : null
  // Its badge says the same.
  const isSaid = currentWork === 'Account stopped' && !behind && !pause?.until
  return (
    <>
      <span id={`fleet-work-${pid}`} className="cut" title={currentWork} data-said={isSaid || undefined}>
        {currentWork}
      </span>
      {behind && (
        <small className="cut" title={`Background: ${behind.label}`}>
          BG: {behind.label}
        </small>
      )}
    </>
  )
}

/** The work of an account in the strip, where the operator plays beside it. */
export function WorkFacts({ summary }: { summary: FleetCardSummary }) {
  const { pulse, badgeLabel, currentWork, foregroundStatus, backgroundStatus, backgroundWork } = summary
  const detail = backgroundWork?.detail ? ` · ${backgroundWork.detail}` : ''
  return (
    <>
      <dl className="card-facts">
        {(pulse === 'error' || pulse === 'held') && (
          <>
            <dt>{badgeLabel}</dt>
            <dd className="cut" title={currentWork}>
              {currentWork}
            </dd>
          </>
        )}
        <dt>Foreground</dt>
        <dd className="cut" title={foregroundStatus}>
          {foregroundStatus}
        </dd>
        <dt>Background</dt>
        <dd className="cut" title={backgroundStatus + detail}>
          {backgroundStatus}
          {detail}
        </dd>
      </dl>
      {currentWork.startsWith('Next:') && <p className="card-note cut">{currentWork}</p>}
    </>
  )
}

export function BackgroundLine({ summary }: { summary: FleetCardSummary }) {
  const work = summary.backgroundWork
  if (!work) return null
  return (
    <p className="card-behind" title={work.detail ?? undefined}>
      BG: {work.label}
      {work.collectable && ' · ready'}
    </p>
  )
}

interface LastResultProps {
  summary: FleetCardSummary
  mini: boolean
  tabIndex: number | undefined
}

/** Cut to one line; a press shows all of it. */
export function LastResult({ summary, mini, tabIndex }: LastResultProps) {
  const result = summary.recentActivity[0]?.text
  if (!result) return mini ? null : <p className="card-note">No recent results yet.</p>
  const id = `fleet-result-${summary.pid}`
  return (
    <>
      <button type="button" className="card-note cut" title={result} tabIndex={tabIndex} popoverTarget={id}>
        {mini ? `Last: ${result}` : result}
      </button>
      <Popover id={id} label="Last result">
        <b>Last result</b>
        <p>{result}</p>
      </Popover>
    </>
  )
}

export function RecentActivity({ entries, name }: { entries: RecentActivityEntry[]; name: string }) {
  return (
    <section className="card-recent" aria-label={`Recent activity for ${name}`}>
      {entries.length === 0 ? (
        <p>No recent activity yet.</p>
      ) : (
        <ol>
          {entries.map(({ id, iso, text }) => (
            <li key={id}>
              <time dateTime={iso}>{formatClock(iso)}</time>
              <span className="cut" title={text}>
                {text}
              </span>
            </li>
          ))}
        </ol>
      )}
    </section>
  )
}
