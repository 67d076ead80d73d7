import { useTickingNow } from '../feeds/window-clock.ts'
import { CountdownBar } from '../pieces/measure.tsx'
import { formatShortCountdown } from '../words/figures.ts'

export function PauseCountdown({ until }: { until: number }) {
  const left = formatShortCountdown(until - useTickingNow())
  return (
    <span role="timer" aria-label={`Pause remaining ${left}`}>
      {left}
    </span>
  )
}

export function PauseRemainingBar({ until, duration }: { until: number; duration: number }) {
  return <CountdownBar left={until - useTickingNow()} of={duration} />
}
