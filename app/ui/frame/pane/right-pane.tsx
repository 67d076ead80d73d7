import './right-pane.css'
import type { RefObject } from 'react'
import type { LiveryChoice } from '../../look/heraldry.ts'
import { AreaBanner } from '../../pieces/banner/area-banner.tsx'
import { IconButton } from '../../pieces/button.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import type { RightPaneDescriptor } from './right-pane.ts'

interface RightPaneProps {
  ref: RefObject<HTMLElement | null>
  descriptor: RightPaneDescriptor
  accountLabel: string
  heraldry: LiveryChoice
  visible: boolean
  closable: boolean
  onClose: () => void
}

/** The daily overview, or the editor that is open. */
export function RightPane({ ref, descriptor, accountLabel, heraldry, visible, closable, onClose }: RightPaneProps) {
  const { id, title, kind, accountScoped, customHeader, headerMeta, content } = descriptor
  return (
    <aside ref={ref} id={id} className="right-pane" aria-label={`${title} — ${accountLabel}`} hidden={!visible}>
      {!customHeader && (
        <header className="pane-head">
          <AreaBanner areaId={id} heraldry={kind === 'overview' ? heraldry : undefined} />
          <h2>{title}</h2>
          {accountScoped && kind === 'editor' && <p>{accountLabel}</p>}
          {headerMeta}
          {closable && <IconButton sign="close" label={`Close ${title}`} data-pane-close="true" onClick={onClose} />}
        </header>
      )}
      <ErrorBoundary key={id} what={title}>
        {typeof content === 'function' ? content(visible) : content}
      </ErrorBoundary>
    </aside>
  )
}
