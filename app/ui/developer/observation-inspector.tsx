import './observation-inspector.css'
import { useMemo, useState } from 'react'
import type { LegResult } from '../../shared/observation.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import { useTimed } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { AlertBanner, EmptyFamilyNote } from '../pieces/message.tsx'
import { Fold, Page } from '../pieces/section.tsx'
import { STALE_SAMPLE_MS, sampleAgeMs } from '../words/client-status.ts'
import { formatAge } from '../words/figures.ts'
import { ArenaFamilies } from './arena-families.tsx'
import { buildDigestReport } from './build-digest.ts'
import { BuildDigestBanner } from './build-digest-banner.tsx'
import { Family } from './family.tsx'
import { ObservationCapabilities } from './observation-capabilities.tsx'
import { QuestEvidence } from './quest-evidence.tsx'
import { SnapshotHealth } from './snapshot-health.tsx'
import { VisibleScreens } from './visible-screens.tsx'

/** Everything that the last read of a client holds, and why the rest is not there */
export function ObservationInspector({ client }: AreaPanelProps) {
  const snapshot = okSnapshot(client.result)
  const report = buildDigestReport(snapshot)
  return (
    <Page>
      {report && <BuildDigestBanner report={report} />}
      <ObservationCapabilities capabilities={snapshot?.state.Capabilities ?? null} />
      <StaleNotice client={client} />
      {snapshot ? (
        <>
          <SnapshotHealth client={client} snapshot={snapshot} />
          <VisibleScreens viewsError={snapshot.state.ViewsError} views={snapshot.state.Views} />
          <QuestEvidence questsError={snapshot.state.QuestsError} quests={snapshot.state.Quests} />
          <ArenaFamilies {...snapshot.state} />
          <RawSnapshot result={client.result} />
        </>
      ) : (
        <Family title="Snapshot" state="idle" status="none">
          <EmptyFamilyNote>{absenceOf(client)}</EmptyFamilyNote>
        </Family>
      )}
    </Page>
  )
}

/** A failed read of a client that still connects is none of its facts. */
function absenceOf({ phase, result }: Client): string {
  if (phase !== 'attached' || result?.ok !== false) return 'no snapshot yet — the main process is sampling this client'
  return `no snapshot in this mirror tick — the last poll leg reported ${result.code}: ${result.message}`
}

/** Read out once, not for every second that the age grows. */
function StaleNotice({ client }: { client: Client }) {
  const age = useTimed(now => {
    const age = sampleAgeMs(client, now)
    return age !== null && age > STALE_SAMPLE_MS ? formatAge(age) : null
  })
  return (
    age && (
      <AlertBanner>
        <b>Stale sample.</b> The last successful read was <span aria-live="off">{age}</span> ago — the values below are
        that sample, not live data.
      </AlertBanner>
    )
  )
}

/** The whole payload. It is large: written out only while somebody reads it. */
function RawSnapshot({ result }: { result: LegResult | null }) {
  const [isOpen, setOpen] = useState(false)
  const text = useMemo(() => (isOpen ? JSON.stringify(result, null, 2) : ''), [isOpen, result])
  return (
    <Fold title="Raw snapshot payload (research)" onToggle={event => setOpen(event.currentTarget.open)}>
      <pre className="mono">{text}</pre>
    </Fold>
  )
}
