import activities from '../activity-order.json' with { type: 'json' }

export type RunOrderArea = keyof typeof activities

/** The actions that belong to each area, in the order in which the routine takes them. */
export const RUN_ORDER_AREA_ACTIONS: Record<RunOrderArea, string[]> = activities

/** The areas in their default order, highest priority first. */
export const RUN_ORDER_AREAS = Object.keys(activities) as RunOrderArea[]

/** Whether an area takes part. The daily quests have their own switch, in the daily policy. */
export type RunOrderSwitches = Record<Exclude<RunOrderArea, 'Daily quests'>, boolean>

/** One account's priorities: every area once, highest first. */
export interface RunOrderPlan {
  order: RunOrderArea[]
  enabled: Partial<RunOrderSwitches>
}
