/** How much of one resource came in and went out in a UTC day. */
export interface ResourceDayRow {
  resourceTypeId: number
  amountIn: number
  amountOut: number
}

/** The sums of a month, which a number may no longer hold exactly. */
export interface ResourceMonthRow {
  resourceTypeId: number
  amountIn: bigint
  amountOut: bigint
}

/** All resources of a day together. */
export interface ResourceDaySummary {
  day: string
  amountIn: number
  amountOut: number
}
