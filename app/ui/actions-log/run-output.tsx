import { memo, type RefObject, useEffect, useRef, useState } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import { Note } from '../pieces/message.tsx'
import { StateLabel } from '../pieces/state.tsx'
import { actionLabel, entryState, runStatusLabel } from '../words/action-words.ts'
import { formatClock } from '../words/figures.ts'

/** One run with everything that the engine printed. Long outputs are put there when the run comes into view. */
export const RunOutput = memo(function RunOutput({ run }: { run: ActionRun }) {
  const { action, status, startedAt, finishedAt, exitCode, sessionId, output } = run
  const [article, isSeen] = useSeen<HTMLElement>()
  return (
    <article ref={article} className="run-output">
      <header>
        <b>{actionLabel(action)}</b>
        <StateLabel state={entryState(run)}>{runStatusLabel(run)}</StateLabel>
        <span>
          {formatClock(startedAt)}
          {finishedAt && ` · finished ${formatClock(finishedAt)}`}
          {exitCode !== null && ` · exit ${exitCode}`}
        </span>
        <small className="cut" title={sessionId}>
          session {sessionId || '—'}
        </small>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached by the keyboard */}
      <pre className="mono" tabIndex={0}>
        {isSeen && (output ? <Pages text={output} /> : '— no output recorded')}
      </pre>
      {status === 'uncertain' && (
        <Note>
          Uncertain — the error above is everything recorded. During this session, only this activity waits for a fresh
          read; other work keeps running. Stop clears session holds and expectations. A new Start checks the game state
          again.
        </Note>
      )}
    </article>
  )
})

/** A long text in pieces, of which only those in view are laid out */
function Pages({ text }: { text: string }) {
  // A dot would stop at the first half of a Windows line end.
  const pages = text.match(/(?:[^\n]*\n){1,50}|[^\n]+$/g) ?? []
  // biome-ignore lint/suspicious/noArrayIndexKey: a text has no other pieces than these
  return pages.map((page, index) => <span key={index}>{page}</span>)
}

/** Whether an element whose content is left out while nobody sees it was ever seen. */
function useSeen<Element extends HTMLElement>(): [RefObject<Element | null>, boolean] {
  const element = useRef<Element>(null)
  const [isSeen, setSeen] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver(entries => setSeen(entries.some(entry => entry.isIntersecting)))
    if (element.current && !isSeen) observer.observe(element.current)
    return () => observer.disconnect()
  }, [isSeen])
  return [element, isSeen]
}
