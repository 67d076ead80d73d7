import type { PausePreset } from '../../shared/requests.ts'
import type { Go } from '../navigation/place.ts'
import { Button, IconButton } from '../pieces/button.tsx'
import type { AccountHand } from './account-control.ts'
import type { FleetCardSummary } from './card-summary.ts'

interface CardControlsProps {
  summary: FleetCardSummary
  name: string
  hand: AccountHand
  pausePreset: PausePreset
  mini: boolean
  tabIndex: number | undefined
  go: Go
}

/** Start or Stop, Pause or Resume, and the ways to the account’s day and its settings. */
export function CardControls({ summary, name, hand, pausePreset, mini, tabIndex, go }: CardControlsProps) {
  const { pid, identity, botState, pause } = summary
  const { control, pressed } = hand
  const isRunning = botState === 'running'
  const isStopping = botState === 'stopping'
  const run = isRunning ? 'Stop' : isStopping ? 'Stopping' : 'Start'
  const hold = pause?.resumePending ? 'Resuming' : pause ? 'Resume' : 'Pause'
  const isSettling = pause !== null && (pause.resumePending || pause.settling)
  // What waits for the end of its own press takes no other one, but keeps the focus.
  return (
    <>
      <Button
        tabIndex={tabIndex}
        icon={isRunning ? 'stop' : 'play'}
        aria-label={`${run} ${name}`}
        title={`${run} ${name} only`}
        busy={pressed === 'run'}
        disabled={!identity || botState === null || isOther(pressed, 'run')}
        aria-disabled={isStopping || undefined}
        onClick={isStopping ? undefined : () => void control.toggleRunning(isRunning)}
      >
        {run}
      </Button>
      <Button
        tabIndex={tabIndex}
        icon={pause ? 'play' : 'pause'}
        aria-label={`${hold} ${name}`}
        title={pause ? `Resume ${name}` : pauseTitle(name, pausePreset)}
        busy={pressed === 'pause'}
        disabled={!identity || isOther(pressed, 'pause')}
        aria-disabled={isSettling || undefined}
        onClick={isSettling ? undefined : () => void control.togglePause(pause !== null)}
      >
        {hold}
      </Button>
      {!mini && (
        <IconButton
          tabIndex={tabIndex}
          icon="sheet"
          label={`Daily overview for ${name}`}
          title={`Open daily overview for ${name}`}
          data-empty={!identity || undefined}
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

function pauseTitle(name: string, preset: PausePreset): string {
  const duration = preset === 'until-resumed' ? 'until you resume it' : `for ${preset} minutes`
  return `Pause ${name} ${duration}. Default pause duration in the Settings changes that.`
}

function isOther(pressed: string | null, control: string): boolean {
  return pressed !== null && pressed !== control
}
