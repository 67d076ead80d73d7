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

/** All resources of a day together. Sums that a number would not hold exactly come as a bigint. */
export interface ResourceDaySummary {
  day: string
  amountIn: number | bigint
  amountOut: number | bigint
}
