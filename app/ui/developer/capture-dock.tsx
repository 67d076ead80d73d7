import './capture-dock.css'
import { selectedAccountKey } from '../feeds/account-identity.ts'
import { useCommand } from '../feeds/command.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { Go } from '../navigation/place.ts'
import { Button, LinkButton } from '../pieces/button.tsx'
import { AlertBanner, Note } from '../pieces/message.tsx'
import { StateLabel } from '../pieces/state.tsx'
import { MarkerForm } from './marker-form.tsx'
import type { RecordingControl } from './recording-control.ts'

interface CaptureDockProps {
  /** The chosen one */
  client: Client | null
  recording: RecordingControl
  demo: boolean
  hidden: boolean
}

/** Records all clients at once. */
export function CaptureDock({ client, recording, demo, hidden }: CaptureDockProps) {
  const { state, busy, error, toggle } = recording
  const folder = useCommand()
  const active = state?.active ?? false

  return (
    <section className="capture-dock" aria-label="All-client capture" hidden={hidden}>
      <div>
        <b>Capture - all clients</b>
        <StateLabel state={active ? 'running' : 'off'}>{active ? 'Recording' : 'Recording off'}</StateLabel>
        <Button kind={active ? 'plain' : 'main'} busy={busy} onClick={toggle}>
          {active ? 'Stop recording' : 'Start recording'}
        </Button>
        <Button disabled={busy} onClick={() => folder.send(window.api.revealRecordings)}>
          Open folder
        </Button>
      </div>
      {client && <MarkerForm key={selectedAccountKey(client)} client={client} active={active} />}
      {demo && (
        <Note>
          Fixture demo — this workspace shows fixture data served by the main process; no Raid clients are being read.
        </Note>
      )}
      {active && state?.directory && <Note>Recording captures to {state.directory}</Note>}
      {state?.error && <AlertBanner tone="error">recording: {state.error}</AlertBanner>}
      {error && <AlertBanner tone="error">recording control failed: {error}</AlertBanner>}
      {folder.refusal && <AlertBanner tone="error">opening the recordings folder failed: {folder.refusal}</AlertBanner>}
    </section>
  )
}

/** Reminds whoever is elsewhere that everything is being recorded. */
export function RecordingNotice({ recording, go }: { recording: RecordingControl; go: Go }) {
  const error = recording.state?.error ?? recording.error
  if (!error && !recording.state?.active) return null
  return (
    <div className="recording-notice" role="status">
      <StateLabel state={error ? 'failed' : 'running'}>
        {error ? `Recording failed: ${error}` : 'Recording all clients'}
      </StateLabel>
      {window.api.developerTools && (
        <LinkButton onClick={() => go({ to: 'view', view: 'observation' })}>Open Observation</LinkButton>
      )}
    </div>
  )
}
