import type { ResourceDaySummary } from '../../shared/resource-history.ts'
import { utcDay } from '../../shared/time.ts'
import { useTimed } from '../feeds/window-clock.ts'
import { IconButton } from '../pieces/button.tsx'
import { handingOnFocus } from '../pieces/hand-on-focus.ts'
import { Note } from '../pieces/message.tsx'
import { formatCount } from '../words/figures.ts'
import { counted } from '../words/phrases.ts'
import { type Month, monthAfter, monthKey, weeksOf } from './calendar.ts'
import { WeekRidge } from './week-ridge.tsx'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const title = new Intl.DateTimeFormat(undefined, { month: 'long', year: 'numeric', timeZone: 'UTC' })

interface MonthHeadProps {
  month: Month
  onMonth: (month: Month) => void
}

export function MonthHead({ month, onMonth }: MonthHeadProps) {
  return (
    <div className="month-head">
      <IconButton icon="right" className="back" label="Previous month" onClick={() => onMonth(monthAfter(month, -1))} />
      <h2>
        {title.format(Date.UTC(month.year, month.month))} <small>(UTC)</small>
      </h2>
      <IconButton icon="right" label="Next month" onClick={() => onMonth(monthAfter(month, 1))} />
    </div>
  )
}

interface ResourceCalendarProps {
  month: Month
  summaries: ResourceDaySummary[]
  onDay: (day: string) => void
}

/** A month whose days open. Those with recorded changes stand out. */
export function ResourceCalendar({ month, summaries, onDay }: ResourceCalendarProps) {
  const today = useTimed(utcDay)
  const recorded = new Map(summaries.filter(({ day }) => day.startsWith(monthKey(month))).map(row => [row.day, row]))
  const amounts = [...recorded.values()].flatMap(({ amountIn, amountOut }) => [Number(amountIn), Number(amountOut)])
  const most = Math.max(0, ...amounts)
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its days are there to be pressed */}
      <table className="month" role="grid" aria-label="Days of the month">
        <thead>
          <tr>
            {WEEKDAYS.map(weekday => (
              <th key={weekday}>{weekday}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {weeksOf(month).map((week, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a week is its place in the month
            <tr key={index}>
              {week.map((day, weekday) => (
                <td key={WEEKDAYS[weekday]}>
                  {weekday === 0 && <WeekRidge days={week.map(day => recorded.get(day ?? '') ?? null)} most={most} />}
                  {day && (
                    <button
                      type="button"
                      className="day"
                      data-recorded={recorded.has(day) || undefined}
                      aria-current={day === today ? 'date' : undefined}
                      title={flowText(recorded.get(day))}
                      onClick={handingOnFocus(() => onDay(day))}
                    >
                      {Number(day.slice(8))}
                    </button>
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <Note>
        {recorded.size === 0
          ? 'The desktop recorded no balance changes this month.'
          : `${counted(recorded.size, 'day')} with recorded balance changes. Select a day to see its details.`}
      </Note>
    </>
  )
}

function flowText(summary: ResourceDaySummary | undefined): string | undefined {
  return summary && `${formatCount(summary.amountIn)} in · ${formatCount(summary.amountOut)} out`
}
