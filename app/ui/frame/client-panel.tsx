import './client-panel.css'
import { type ComponentType, useLayoutEffect, useRef } from 'react'
import type { CodedMessage, ObservedClientView } from '../../shared/observation.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { DeveloperToolsTabs } from '../developer/developer-tools-tabs.tsx'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { isDeveloperView, type WindowView } from '../navigation/window-views.ts'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { lazyUnit } from '../pieces/lazy-unit.tsx'
import { AlertBanner, Note } from '../pieces/message.tsx'
import { RunOrderList } from '../run-order/run-order-list.tsx'

/** The views about the chosen client. The Run order is none of them: it stays when others come and go. */
const views: Partial<Record<WindowView, ComponentType<AreaPanelProps>>> = {
  resources: lazyUnit(() => import('../overview/resource-history-view.tsx'), 'ResourceHistoryView'),
  'actions-log': lazyUnit(() => import('../actions-log/actions-log.tsx'), 'ActionsLog'),
  'live-arena-setup': lazyUnit(() => import('../areas/live-arena/champion-select.tsx'), 'ChampionSelect'),
  observation: lazyUnit(() => import('../developer/observation-inspector.tsx'), 'ObservationInspector'),
  events: lazyUnit(() => import('../developer/client-events.tsx'), 'ClientEvents'),
  diagnostic: lazyUnit(() => import('../actions-log/diagnostic-log.tsx'), 'DiagnosticLog'),
  areas: lazyUnit(() => import('../developer/area-browser.tsx'), 'AreaBrowser'),
}

interface ClientPanelProps extends AreaPanelProps {
  view: WindowView
  /** The area whose editor is open */
  editedArea: RunOrderArea | null
}

/** The chosen client in the centre: what is wrong with it, the page of the view, and always its Run order. */
export function ClientPanel({ view, editedArea, ...panel }: ClientPanelProps) {
  const { client, go } = panel
  const View = views[view]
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
      <ClientTroubles client={client} />
      {isDeveloperView(view) && <DeveloperToolsTabs view={view} go={go} />}
      <ErrorBoundary subject={view}>{View && <View {...panel} />}</ErrorBoundary>
      <section aria-label="Run order priorities" hidden={view !== 'run'}>
        <ErrorBoundary what="The Run order">
          <RunOrderList {...panel} editedArea={editedArea} visible={view === 'run'} />
        </ErrorBoundary>
      </section>
    </div>
  )
}

/** A read that fails while the client still connects is no reason for an alarm. */
function ClientTroubles({ client }: { client: ObservedClientView }) {
  const { phase, error, result } = client
  const failure = result?.ok === false ? result : null
  return (
    <div className="client-troubles">
      {error && <Fault {...error} />}
      {failure && phase === 'attached' && <Fault {...failure} />}
      {failure && phase !== 'attached' && (
        <Note>
          transient poll leg while phase is "{phase}": {failure.code} — the next scheduled tick re-polls
        </Note>
      )}
    </div>
  )
}

function Fault({ code, message }: CodedMessage) {
  return (
    <AlertBanner tone="error">
      {code}: {message}
    </AlertBanner>
  )
}
