import assert from 'node:assert/strict'
import { test } from 'node:test'
import { RUN_ORDER_AREAS, type RunOrderArea } from '../../shared/run-order.ts'
import { isPlanned, losesBonusKeys, orderAfterMove, withFactionWarsBelow } from './plan-order.ts'

const main = RUN_ORDER_AREAS.filter(area => !isPlanned(area))
const moveTo = (area: RunOrderArea, place: number) => main.filter(other => other !== area).toSpliced(place, 0, area)
const campaign = RUN_ORDER_AREAS.indexOf('Campaign quest')

test('A move leaves the planned area in its place; only Faction Wars may pass it', () => {
  const forgeFirst = orderAfterMove(RUN_ORDER_AREAS, moveTo('Forge', 0), 'Forge')
  assert.equal(forgeFirst[0], 'Forge')
  assert.equal(forgeFirst.indexOf('Campaign quest'), campaign)
  const plannedLast: RunOrderArea[] = [...main, 'Campaign quest']
  const passed = orderAfterMove(plannedLast, moveTo('Faction Wars', main.length - 1), 'Faction Wars')
  assert.equal(passed.at(-1), 'Faction Wars')
})

test('Faction Wars above the Tag Team Arena loses bonus keys; "Move Below" puts it right after', () => {
  const above = orderAfterMove(RUN_ORDER_AREAS, moveTo('Faction Wars', 2), 'Faction Wars')
  assert.equal(above[2], 'Faction Wars')
  assert.ok(losesBonusKeys(above))
  const below = withFactionWarsBelow(above)
  assert.equal(below.indexOf('Faction Wars'), below.indexOf('Tag Team Arena') + 1)
  assert.ok(!losesBonusKeys(below))
  assert.equal(below.length, RUN_ORDER_AREAS.length)
})
