/** Counted from 0, as dates do. */
export interface Month {
  year: number
  month: number
}

export function monthOf(instant: number): Month {
  const date = new Date(instant)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() }
}

export function monthAfter({ year, month }: Month, steps: number): Month {
  return monthOf(Date.UTC(year, month + steps))
}

/** Such as "2026-03" */
export function monthKey({ year, month }: Month): string {
  return new Date(Date.UTC(year, month)).toISOString().slice(0, 7)
}

/** The weeks of a month from Monday on, each with its days such as "2026-03-04"; null outside of the month. */
export function weeksOf(month: Month): (string | null)[][] {
  const first = Date.UTC(month.year, month.month)
  const leading = (new Date(first).getUTCDay() + 6) % 7
  const length = new Date(Date.UTC(month.year, month.month + 1, 0)).getUTCDate()
  const dayAt = (cell: number) => {
    const day = cell - leading + 1
    return day < 1 || day > length ? null : `${monthKey(month)}-${String(day).padStart(2, '0')}`
  }
  const weeks = Math.ceil((leading + length) / 7)
  return Array.from({ length: weeks }, (_, week) => Array.from({ length: 7 }, (_, day) => dayAt(7 * week + day)))
}
