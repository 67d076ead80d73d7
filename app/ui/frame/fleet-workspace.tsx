import './fleet-workspace.css'
import { type ReactNode, useId, useRef, useState } from 'react'
import type { LiveryChoice } from '../look/heraldry.ts'
import type { Place } from '../navigation/place.ts'
import { VIEW_HEADINGS, type WindowView } from '../navigation/window-views.ts'
import { AreaBanner } from '../pieces/banner/area-banner.tsx'
import { RUN_ORDER_SLOT } from '../pieces/banner/banner-art.ts'
import { Button } from '../pieces/button.tsx'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { Popover } from '../pieces/popover.tsx'
import { sameOrder } from '../pieces/reorder/order.ts'
import { REORDER_INSTRUCTIONS } from '../pieces/reorder/reorderable-list.tsx'
import { focusFirstOf, useEscape } from './focus.ts'
import { useNarrow } from './narrow.ts'
import { usePaneFocus } from './pane/pane-focus.ts'
import { RightPane, type RightPaneDescriptor } from './pane/right-pane.tsx'

interface FleetWorkspaceProps {
  rail: ReactNode
  view: WindowView
  accountLabel: string
  /** Names the account that the centre and the right pane are about. */
  accountKey: string
  heraldry: LiveryChoice
  rightPane: RightPaneDescriptor
  overviewRequest: Place['overviewRequest']
  onBackToRunOrder: () => void
  /** The rail alone */
  mini: boolean
  children: ReactNode
}

/** The accounts, the centre and the right pane, which in a narrow window lies over the centre. */
export function FleetWorkspace(props: FleetWorkspaceProps) {
  const {
    rail,
    view,
    accountLabel,
    accountKey,
    heraldry,
    rightPane,
    overviewRequest,
    onBackToRunOrder,
    mini,
    children,
  } = props
  const pane = useRef<HTMLElement>(null)
  const headingElement = useRef<HTMLHeadingElement>(null)
  const overviewButton = useRef<HTMLButtonElement>(null)
  const narrow = useNarrow()
  const isEditor = rightPane.kind === 'editor'
  const heading = VIEW_HEADINGS[view]
  const [overviewOpener, askOverview] = useOverviewOpener({ narrow, isEditor, heading, overviewRequest })
  const onRunOrder = view === 'run'
  const offersPane = isEditor || view !== 'live-arena-setup'
  const overlay = offersPane && narrow && (isEditor || overviewOpener !== null)
  const visible = !mini && offersPane && (!narrow || overlay)

  const restoreFocus = isEditor ? rightPane.restoreFocus : () => focusFirstOf(overviewOpener, overviewButton.current)
  const layout = { paneId: rightPane.id, isEditor, overlay, narrow, heading, overviewRequest, restoreFocus }
  usePaneFocus(layout, { pane, heading: headingElement }, !mini)

  const closePane = () => (isEditor ? rightPane.onClose?.() : askOverview(null))
  useEscape(!mini && (overlay || isEditor), closePane)

  return (
    <div
      className="fleet-workspace"
      data-pane={offersPane ? rightPane.kind : undefined}
      data-overlay={overlay || undefined}
    >
      <section
        className="rail scrolls"
        role={mini ? 'main' : undefined}
        aria-label={mini ? 'Fleet accounts' : 'Fleet accounts and navigation'}
      >
        {mini && <h1 className="spoken">Fleet accounts</h1>}
        {rail}
      </section>
      {!mini && (
        <main className="centre" inert={overlay}>
          <header className="board-head">
            {onRunOrder && <AreaBanner areaId={RUN_ORDER_SLOT} heraldry={heraldry} />}
            {view === 'live-arena-setup' && <AreaBanner areaId="live-arena" />}
            <h1 ref={headingElement} tabIndex={-1}>
              {heading}
            </h1>
            {onRunOrder && <RunOrderHelp />}
            <span className="whose cut" title={accountLabel}>
              {accountLabel}
            </span>
            {!onRunOrder && (
              <Button kind="quiet" className="way-back" onClick={onBackToRunOrder}>
                Back to Run order
              </Button>
            )}
            {onRunOrder && !isEditor && (
              <Button
                ref={overviewButton}
                kind="quiet"
                className="overview-opener"
                aria-expanded={overlay}
                aria-controls={rightPane.id}
                onClick={event => askOverview(event.currentTarget)}
              >
                {rightPane.title}
              </Button>
            )}
          </header>
          <ErrorBoundary what={heading} subject={`${view} ${accountKey}`}>
            {children}
          </ErrorBoundary>
        </main>
      )}
      <RightPane
        ref={pane}
        descriptor={rightPane}
        accountLabel={accountLabel}
        accountKey={accountKey}
        heraldry={heraldry}
        visible={visible}
        closable={narrow || isEditor}
        onClose={closePane}
      />
    </div>
  )
}

function RunOrderHelp() {
  const id = useId()
  const label = 'Run order keyboard shortcuts'
  return (
    <>
      <Button kind="quiet" className="help" aria-label={label} title={label} popoverTarget={id}>
        ?
      </Button>
      <Popover id={id} label={label}>
        {REORDER_INSTRUCTIONS}
      </Popover>
    </>
  )
}

/**
 * The control that asked for the overview to lie over the centre, for as long as it shall. Another view, an editor or
 * another width of the window end it.
 */
function useOverviewOpener(now: {
  narrow: boolean
  isEditor: boolean
  heading: string
  overviewRequest: Place['overviewRequest']
}): [HTMLElement | null, (opener: HTMLElement | null) => void] {
  const [opener, ask] = useState<HTMLElement | null>(null)
  const [before, setBefore] = useState(now)
  if (sameOrder(Object.values(before), Object.values(now))) return [opener, ask]
  const next = now.overviewRequest === before.overviewRequest ? null : (now.overviewRequest?.opener ?? null)
  setBefore(now)
  ask(next)
  return [next, ask]
}
