import './client-events.css'
import { useState } from 'react'
import type { ClientEvent, TabPhase } from '../../shared/observation.ts'
import { accountOf, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Badge } from '../pieces/badge.tsx'
import { Segmented } from '../pieces/choice.tsx'
import { FactList } from '../pieces/entry.tsx'
import { EmptyFamilyNote, Note } from '../pieces/message.tsx'
import { Page, Section } from '../pieces/section.tsx'
import type { Option } from '../pieces/select.tsx'
import { type State, StateLabel } from '../pieces/state.tsx'
import { TextField } from '../pieces/text-field.tsx'
import { formatClock } from '../words/figures.ts'
import { ActionCapabilities } from './action-capabilities.tsx'

type Kind = ClientEvent['kind']

const FILTERS: Option<Kind | 'all'>[] = [
  { value: 'all', label: 'All' },
  { value: 'change', label: 'changes' },
  { value: 'error', label: 'errors' },
  { value: 'marker', label: 'markers' },
  { value: 'lifecycle', label: 'lifecycle' },
  { value: 'gear-sync', label: 'gear sync' },
]

const KIND_STATES: Record<Kind, State> = {
  change: 'notice',
  error: 'failed',
  marker: 'ready',
  lifecycle: 'running',
  'gear-sync': 'done',
}

const PHASE_LABELS: Record<TabPhase, string> = {
  spawning: 'connecting to this client…',
  attached: 'connected · external read-only observation',
  detached: 'observer disconnected · reconnecting',
  error: 'observer could not start · retrying',
}

/** What happened to a client while it was observed, and how it is now */
export function ClientEvents({ client }: AreaPanelProps) {
  return (
    <Page>
      <div className="client-events">
        <EventLog events={client.events} />
        <div>
          <ClientHealth client={client} />
          <ActionCapabilities gate={okSnapshot(client.result)?.action_gate ?? null} />
        </div>
      </div>
    </Page>
  )
}

function EventLog({ events }: { events: ClientEvent[] }) {
  const [search, setSearch] = useState('')
  const [kind, setKind] = useState<Kind | 'all'>('all')
  const wanted = search.trim().toLowerCase()
  const shown = events.filter(
    event => (kind === 'all' || event.kind === kind) && event.message.toLowerCase().includes(wanted),
  )
  return (
    <section aria-label="Client event log">
      <TextField
        type="search"
        aria-label="Search this client's events"
        placeholder="Search events…"
        value={search}
        onChange={setSearch}
      />
      <Segmented label="Kind of event" value={kind} options={FILTERS} onChange={setKind} />
      {shown.length === 0 && (
        <EmptyFamilyNote>
          {events.length === 0
            ? 'no events recorded for this client yet — changes, errors, markers and lifecycle notes appear here'
            : 'no events match the current filter'}
        </EmptyFamilyNote>
      )}
      <ol className="event-lines">
        {shown.map(({ at, kind, message }) => (
          <li key={`${at} ${kind} ${message}`}>
            <time dateTime={at}>{formatClock(at)}</time>
            <StateLabel state={KIND_STATES[kind]}>{message}</StateLabel>
            <Badge>{kind}</Badge>
          </li>
        ))}
      </ol>
      <Note>
        {shown.length} of {events.length} events shown · newest first · recorded by the main process
      </Note>
    </section>
  )
}

function ClientHealth({ client }: { client: Client }) {
  const { phase, pid, sessionId, result, inFlight, sampledAt, events } = client
  const account = accountOf(result)
  const leg = result?.ok ? 'contract-validated snapshot' : result && `${result.code}: ${result.message}`
  return (
    <Section title="Health" label="Client health">
      <FactList
        items={[
          { label: 'Phase', value: PHASE_LABELS[phase] },
          { label: 'PID', value: pid },
          { label: 'Account', value: account?.AccountId ?? 'Unknown' },
          { label: 'Level', value: account?.Level ?? 'Unknown' },
          { label: 'Session', value: sessionId || '—', mono: true },
          { label: 'Last leg', value: leg ?? '—' },
          { label: 'Sampling', value: inFlight ? 'in flight now' : 'idle' },
          { label: 'Sampled', value: sampledAt ? `${formatClock(sampledAt)} local` : '—' },
          { label: 'Events', value: `${events.length} recorded` },
        ]}
      />
    </Section>
  )
}
