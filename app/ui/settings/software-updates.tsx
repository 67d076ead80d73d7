import { useId, useState } from 'react'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import { useCommand } from '../feeds/command.ts'
import { useDesktopUpdate } from '../feeds/desktop-update.ts'
import { Actions, Button } from '../pieces/button.tsx'
import { Checkbox } from '../pieces/choice.tsx'
import { StatusLine } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import type { State } from '../pieces/state.tsx'

const BUSY_PHASES: DesktopUpdateStatus['phase'][] = ['checking', 'downloading', 'installing']

const BUTTON_WORDS: Partial<Record<DesktopUpdateStatus['phase'], string>> = {
  available: 'Download and install',
  downloading: 'Downloading…',
  installing: 'Installing…',
}

export function SoftwareUpdates() {
  const { answer: status, error } = useDesktopUpdate()
  const saving = useCommand()
  const acting = useCommand()
  const lineId = useId()
  const { phase = 'unavailable', automatic = false } = status ?? {}
  const isUnavailable = phase === 'unavailable'
  const isAvailable = phase === 'available'
  const [refusal, setRefusal] = useState('')
  const failure = refusal || (error !== null && 'Couldn’t load update settings.')

  /** What failed before is forgotten, whichever control it was. */
  const attempt = (request: () => Promise<void>, sentence: string) => () => {
    setRefusal('')
    return request().catch(() => setRefusal(sentence))
  }

  const setAutomatic = (enabled: boolean) =>
    saving.send(
      attempt(() => window.api.setDesktopUpdateAutomatic(enabled), 'Couldn’t save the update setting. Try again.'),
    )
  const act = () =>
    acting.send(
      attempt(
        () => (isAvailable ? window.api.installDesktopUpdate() : window.api.checkForDesktopUpdate()),
        'Couldn’t start the update action. Try again.',
      ),
    )

  return (
    <Section title="Software updates" aside={status && <small>Installed version {status.version}</small>}>
      <Checkbox
        label="Automatically check for updates"
        checked={automatic}
        disabled={isUnavailable}
        aria-busy={saving.busy || undefined}
        onChange={setAutomatic}
      />
      <div id={lineId}>
        <StatusLine state={failure || status?.error ? 'failed' : stateOf(phase)}>
          {failure || (status ? describeUpdateStatus(status) : 'Loading update settings…')}
        </StatusLine>
      </div>
      <Actions>
        <Button
          kind={isAvailable ? 'main' : 'plain'}
          aria-describedby={lineId}
          busy={acting.busy || BUSY_PHASES.includes(phase)}
          disabled={isUnavailable}
          onClick={act}
        >
          {BUTTON_WORDS[phase] ?? 'Check for updates'}
        </Button>
      </Actions>
    </Section>
  )
}

function stateOf(phase: DesktopUpdateStatus['phase']): State | undefined {
  if (phase === 'current') return 'done'
  return phase === 'available' ? 'notice' : undefined
}

function describeUpdateStatus({ error, phase, updateVersion, progress }: DesktopUpdateStatus): string | null {
  if (error) return error
  switch (phase) {
    case 'unavailable':
      return 'Install Corvane with Windows Setup to check for updates.'
    case 'checking':
      return 'Checking for a newer version…'
    case 'current':
      return 'Corvane is up to date.'
    case 'available':
      return `Version ${updateVersion} is available. Corvane will restart to install it.`
    case 'downloading':
      return `Downloading version ${updateVersion}…${progress === null ? '' : ` ${progress}%`}`
    case 'installing':
      return 'Restarting Corvane to install the update…'
    default:
      return null
  }
}
