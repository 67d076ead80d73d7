import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ViewIdentity } from '../../shared/snapshot/snapshot.ts'
import { endOfWork, type FrontBattle, followBattle } from './still-to-come.ts'
import { at, sampleOf } from './test-operations.ts'

const hud: ViewIdentity = {
  Key: 1,
  State: 1,
  Visibility: 1,
  ContextClass: 'BattleHUDContext',
  GrimForestChestRewardType: null,
}

test('a run that was cut off amid its battle has ended with the battle', () => {
  let battle: FrontBattle | undefined
  const see = (time: string, Views: ViewIdentity[] | null) => {
    battle = followBattle(battle, sampleOf({ captured: at(time), Views }))
  }
  const ends = () => ['10:00', '10:05', '10:20'].map(end => endOfWork(at(end), battle))
  // Nobody knows how long a battle was there that the first sample shows.
  see('10:04', [hud])
  assert.deepEqual(ends(), [at('10:04'), at('10:05'), at('10:20')])
  see('10:10', [hud])
  see('10:11', null)
  see('10:12', [])
  assert.deepEqual(ends(), [at('10:10'), at('10:10'), at('10:20')])
  see('10:15', [hud])
  assert.deepEqual(ends(), [at('10:00'), at('10:05'), at('10:20')])
  see('10:25', [hud])
  assert.deepEqual(ends(), [at('10:00'), at('10:05'), at('10:25')])
})
