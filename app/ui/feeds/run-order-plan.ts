import { RUN_ORDER_AREAS, type RunOrderArea, type RunOrderPlan, type RunOrderSwitches } from '../../shared/run-order.ts'
import { isRecord } from '../../shared/shape.ts'

/** A whole plan: every area once, and a switch for each that has one. */
interface CompleteRunOrderPlan extends RunOrderPlan {
  enabled: RunOrderSwitches
}

/** Makes a whole plan of anything: what is missing comes last and is off. */
export function normalizeRunOrder(value: unknown): CompleteRunOrderPlan {
  const { order, enabled } = isRecord(value) ? value : {}
  const known = Array.isArray(order) ? order.filter(isRunOrderArea) : []
  const switches = RUN_ORDER_AREAS.filter(area => area !== 'Daily quests').map(area => [
    area,
    isRecord(enabled) && enabled[area] === true,
  ])
  return { order: [...new Set([...known, ...RUN_ORDER_AREAS])], enabled: Object.fromEntries(switches) }
}

function isRunOrderArea(name: unknown): name is RunOrderArea {
  return RUN_ORDER_AREAS.includes(name as RunOrderArea)
}
