import './client-panel.css'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { CodedMessage, ObservedClientView } from '../../../shared/observation.ts'
import type { RunOrderArea } from '../../../shared/run-order.ts'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import { AlertBanner, Note } from '../../pieces/message.tsx'
import type { AreaPanelProps } from '../area-panel-props.ts'
import { AreaBrowser } from '../developer/area-browser.tsx'
import { DeveloperToolsTabs } from '../developer/developer-tools-tabs.tsx'
import { NotThereYet } from '../not-there-yet.tsx'
import type { Go } from '../place.ts'
import { isDeveloperView, type WindowView } from '../window-views.ts'
import { RunOrderList } from './run-order-list.tsx'

interface ClientPanelProps extends AreaPanelProps {
  view: WindowView
  /** The area whose editor is open */
  editedArea: RunOrderArea | null
  go: Go
}

/** The chosen client in the centre: what is wrong with it, the page of the view, and always its Run order. */
export function ClientPanel({ view, editedArea, go, ...panel }: ClientPanelProps) {
  const scroller = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every view starts at its top
  useLayoutEffect(() => {
    scroller.current?.scrollTo(0, 0)
  }, [view])

  return (
    <div
      ref={scroller}
      id="client-panel"
      className="client-panel scrolls"
      role="tabpanel"
      aria-label="Selected client workspace"
    >
      <ClientTroubles client={panel.client} />
      {isDeveloperView(view) && <DeveloperToolsTabs view={view} go={go} />}
      <ErrorBoundary key={view}>{page(view, panel, go)}</ErrorBoundary>
      <section aria-label="Run order priorities" hidden={view !== 'run'}>
        <RunOrderList editedArea={editedArea} go={go} />
      </section>
    </div>
  )
}

/** The places of the pages. The Run order is no page: it stays when others come and go. Dev Settings have no client. */
function page(view: WindowView, panel: AreaPanelProps, go: Go): ReactNode {
  switch (view) {
    case 'run':
    case 'developer-settings':
      return null
    case 'areas':
      return <AreaBrowser {...panel} go={go} />
    case 'resources':
      return <NotThereYet what="The resource history" />
    case 'actions-log':
      return <NotThereYet what="The Actions log" />
    case 'live-arena-setup':
      return <NotThereYet what="The champion select setup" />
    case 'observation':
      return <NotThereYet what="The observation inspector" />
    case 'events':
      return <NotThereYet what="The event log" />
    case 'diagnostic':
      return <NotThereYet what="The diagnostic log" />
  }
}

/** A read that fails while the client still connects is no reason for an alarm. */
function ClientTroubles({ client }: { client: ObservedClientView }) {
  const { phase, error, result } = client
  const failure = result?.ok === false ? result : null
  return (
    <>
      {error && <Fault {...error} />}
      {failure && phase === 'attached' && <Fault {...failure} />}
      {failure && phase !== 'attached' && (
        <Note>
          transient poll leg while phase is "{phase}": {failure.code} — the next scheduled tick re-polls
        </Note>
      )}
    </>
  )
}

function Fault({ code, message }: CodedMessage) {
  return (
    <AlertBanner tone="error">
      {code}: {message}
    </AlertBanner>
  )
}
