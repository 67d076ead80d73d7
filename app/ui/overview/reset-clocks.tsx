import { HOUR_MS, MINUTE_MS, nextMidnight } from '../../shared/time.ts'
import { useTickingNow } from '../feeds/window-clock.ts'
import { formatCountdown, twoDigits } from '../words/figures.ts'

const DEMON_LORD_ROLLOVER = 10 * HOUR_MS

/** When the game’s day ends, and when the Demon Lord’s. */
export function DailyResetClocks() {
  const now = useTickingNow()
  const minutes = Math.ceil(untilTimeOfDay(DEMON_LORD_ROLLOVER, now) / MINUTE_MS)
  return (
    <p className="reset-clocks">
      <span title="Next 00:00 UTC reset">
        UTC Reset <b role="timer">{formatCountdown(untilTimeOfDay(0, now))}</b>
      </span>
      <span title="Next 10:00 UTC rollover">
        Demon Lord{' '}
        <b role="timer">
          {twoDigits(Math.floor(minutes / 60))}h {twoDigits(minutes % 60)}m
        </b>
      </span>
    </p>
  )
}

/** A whole day at that very time, never nothing. */
function untilTimeOfDay(time: number, now: number): number {
  return nextMidnight(now - time) + time - now
}
