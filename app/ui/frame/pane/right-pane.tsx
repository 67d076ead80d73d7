import './right-pane.css'
import type { ReactNode, RefObject } from 'react'
import type { LiveryChoice } from '../../look/heraldry.ts'
import { AreaBanner } from '../../pieces/banner/area-banner.tsx'
import { IconButton } from '../../pieces/button.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'

/** What the right pane shows: the daily overview, or an editor in its place. */
export interface RightPaneDescriptor {
  /** Also the banner slot of its picture */
  id: string
  title: string
  kind: 'overview' | 'editor'
  /** The header names the account. */
  accountScoped?: boolean
  /** The content draws the header and its close control. */
  customHeader?: boolean
  headerMeta?: ReactNode
  onClose?: () => void
  /** Gives the focus back when the editor has closed. */
  restoreFocus?: () => void
  /** That of an editor */
  content?: ReactNode
  /** It waits behind an editor: whoever comes back finds it as it was. Learns whether anybody can see it. */
  overview: (visible: boolean) => ReactNode
}

interface RightPaneProps {
  ref: RefObject<HTMLElement | null>
  descriptor: RightPaneDescriptor
  accountLabel: string
  accountKey: string
  heraldry: LiveryChoice
  visible: boolean
  closable: boolean
  onClose: () => void
}

/** The daily overview, or the editor that is open. */
export function RightPane(props: RightPaneProps) {
  const { ref, descriptor, accountLabel, accountKey, heraldry, visible, closable, onClose } = props
  const { id, title, kind, accountScoped, customHeader, headerMeta, content, overview } = descriptor
  const isEditor = kind === 'editor'
  return (
    <aside ref={ref} id={id} className="right-pane" aria-label={`${title} — ${accountLabel}`} hidden={!visible}>
      {!customHeader && (
        <header className="pane-head">
          <AreaBanner areaId={id} heraldry={isEditor ? undefined : heraldry} />
          <h2>{title}</h2>
          {accountScoped && isEditor && <p>{accountLabel}</p>}
          {headerMeta}
          {closable && <IconButton icon="close" label={`Close ${title}`} data-pane-close="true" onClick={onClose} />}
        </header>
      )}
      <ErrorBoundary what="The daily overview" subject={accountKey}>
        <div className="pane-body scrolls" hidden={isEditor}>
          {overview(visible && !isEditor)}
        </div>
      </ErrorBoundary>
      {isEditor && (
        <ErrorBoundary what={title} subject={`${id} ${accountKey}`}>
          {content}
        </ErrorBoundary>
      )}
    </aside>
  )
}
