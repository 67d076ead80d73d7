/** How the window writes numbers, times and spans of time. A value that was not read is "—". */

const grouped = new Intl.NumberFormat()
const clock = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit', second: '2-digit' })

export function formatCount(count: number | bigint | null): string {
  return count === null ? '—' : grouped.format(count)
}

export function formatMillions(count: number | null): string {
  return count === null ? '—' : `${(count / 1_000_000).toFixed(2)}M`
}

/** The local time of day; a text that is no date stays as it is. */
export function formatClock(iso: string): string {
  const time = Date.parse(iso)
  return Number.isNaN(time) ? iso : clock.format(time)
}

const moment = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

/** A local day and time, such as "Mar 5, 1:00 AM". */
export function formatMoment(ms: number): string {
  return moment.format(ms)
}

const timeOfDay = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' })
const STAMPS = /\d{4}-\d\d-\d\dT[\d:.]+Z|\b\d\d:\d\d UTC\b/g

/** A sentence whose UTC times read as the clock on the wall shows them, with their day unless that is today. */
export function withWallTimes(text: string, now: number): string {
  const today = new Date(now)
  return text.replace(STAMPS, stamp => {
    const time = Date.parse(stamp.endsWith('UTC') ? `${today.toISOString().slice(0, 10)}T${stamp.slice(0, 5)}Z` : stamp)
    if (Number.isNaN(time)) return stamp
    const isToday = stamp.endsWith('UTC') || new Date(time).toDateString() === today.toDateString()
    return isToday ? timeOfDay.format(time) : formatMoment(time)
  })
}

export function formatLocalDateTime(text: string | null): string | null {
  if (!text) return null
  const time = Date.parse(text)
  return Number.isNaN(time) ? text : new Date(time).toLocaleString()
}

/** Minutes are never folded into hours: "75m 00s". */
export function formatAge(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${twoDigits(seconds % 60)}s`
}

/** The time left as "25:01:01". A second that has begun still counts, and hours go on beyond a day. */
export function formatCountdown(ms: number): string {
  const seconds = secondsLeft(ms)
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':')
}

/** The time left as "90:00": whole minutes and seconds. */
export function formatShortCountdown(ms: number): string {
  const seconds = secondsLeft(ms)
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`
}

export function twoDigits(count: number): string {
  return String(count).padStart(2, '0')
}

function secondsLeft(ms: number): number {
  return Math.max(0, Math.ceil(ms / 1000))
}
