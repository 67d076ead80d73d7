import { areas } from '../../shared/areas.ts'
import { RUN_ORDER_AREAS, type RunOrderArea } from '../../shared/run-order.ts'

/** Areas that nothing works yet stand on a list of their own. */
export function isPlanned(area: RunOrderArea): boolean {
  return areas[area].actions.length === 0
}

/** The whole order after one of the two lists was reordered. The other one’s areas keep their places. */
export function orderAfterMove(order: RunOrderArea[], list: RunOrderArea[], moved: RunOrderArea): RunOrderArea[] {
  if (moved === 'Faction Wars') return placeBefore(order, moved, list[list.indexOf(moved) + 1])
  const next = list.values()
  return order.map(area => (list.includes(area) ? (next.next().value ?? area) : area))
}

/** Whether the crypts would be fought before the Tag Team Arena has earned their bonus keys. */
export function losesBonusKeys(order: RunOrderArea[]): boolean {
  return order.indexOf('Faction Wars') < order.indexOf('Tag Team Arena')
}

export function withFactionWarsBelow(order: RunOrderArea[]): RunOrderArea[] {
  const others: RunOrderArea[] = order.filter(area => area !== 'Faction Wars')
  return others.toSpliced(others.indexOf('Tag Team Arena') + 1, 0, 'Faction Wars')
}

/** At the very end when nothing follows. */
function placeBefore(order: RunOrderArea[], area: RunOrderArea, follower: RunOrderArea | undefined): RunOrderArea[] {
  const others = order.filter(other => other !== area)
  const place = follower ? others.indexOf(follower) : RUN_ORDER_AREAS.length
  return others.toSpliced(place, 0, area)
}
