import './key-week.css'
import { useTimed } from '../../feeds/window-clock.ts'

const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const KEY = './resources/DoubleAscend_FortressKey.png'

/** A week of keys, and one more on Sunday when it may be bought. */
export function KeyWeek({ withRefill }: { withRefill: boolean }) {
  // Sunday is the game’s first day and this week’s last.
  const today = useTimed(now => (new Date(now).getUTCDay() + 6) % 7)
  return (
    <ol className="key-week" aria-hidden="true">
      {DAYS.map((day, index) => (
        <li key={day} data-today={index === today || undefined}>
          {day}
          <img src={KEY} alt="" />
          {day === 'Sun' && (
            <span className="refill" data-lit={withRefill || undefined}>
              <img src={KEY} alt="" />
            </span>
          )}
        </li>
      ))}
    </ol>
  )
}
