import type { Go } from '../navigation/place.ts'
import { Button, IconButton } from '../pieces/button.tsx'
import type { AccountHand } from './account-control.ts'
import type { FleetCardSummary } from './card-summary.ts'

interface CardControlsProps {
  summary: FleetCardSummary
  name: string
  hand: AccountHand
  mini: boolean
  tabIndex: number | undefined
  go: Go
}

/** Start or Stop, Pause or Resume, and the ways to the account’s day and its settings. */
export function CardControls({ summary, name, hand, mini, tabIndex, go }: CardControlsProps) {
  const { pid, identity, botState, pause } = summary
  const { control, pressed } = hand
  const isRunning = botState === 'running'
  const run = isRunning ? 'Stop' : botState === 'stopping' ? 'Stopping' : 'Start'
  const hold = pause?.resumePending ? 'Resuming' : pause ? 'Resume' : 'Pause'
  const cannotRun = !identity || botState === null || botState === 'stopping'
  const cannotPause = !identity || pause?.resumePending || pause?.settling
  return (
    <>
      <Button
        tabIndex={tabIndex}
        icon={isRunning ? 'stop' : 'play'}
        aria-label={`${run} ${name}`}
        title={`${run} ${name} only`}
        busy={pressed === 'run'}
        disabled={cannotRun || isOther(pressed, 'run')}
        onClick={() => void control.toggleRunning(botState)}
      >
        {run}
      </Button>
      <Button
        tabIndex={tabIndex}
        icon={pause ? 'play' : 'pause'}
        aria-label={`${hold} ${name}`}
        title={`${pause ? 'Resume' : 'Pause'} ${name}`}
        busy={pressed === 'pause'}
        disabled={cannotPause || isOther(pressed, 'pause')}
        onClick={() => void control.togglePause(pause !== null)}
      >
        {hold}
      </Button>
      {!mini && (
        <IconButton
          tabIndex={tabIndex}
          icon="sheet"
          label={`Daily overview for ${name}`}
          title={`Open daily overview for ${name}`}
          onClick={event => go({ to: 'overview', pid, opener: event.currentTarget })}
        />
      )}
      <IconButton
        tabIndex={tabIndex}
        icon="cog"
        label={`Account Settings for ${name}`}
        title={`Open account settings for ${name}`}
        disabled={!identity}
        onClick={event => go({ to: 'account-settings', pid, opener: event.currentTarget })}
      />
    </>
  )
}

function isOther(pressed: string | null, control: string): boolean {
  return pressed !== null && pressed !== control
}
