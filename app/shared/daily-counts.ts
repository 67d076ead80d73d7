/** Keys and tokens that an account spent in a UTC day, by resource type. */
export interface DailyKeyUsageDay {
  day: string
  used: Record<number, number>
}

/** Ranked Live Arena matches that an account won in a UTC day. */
export interface DailyWinsTotal {
  day: string
  wins: number
}
