import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CursedCityStatus } from '../../shared/cursed-city-status.ts'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { CursedCityChecks, type CursedCityQuestion } from './cursed-city-checks.ts'

const row = { total: 9, cleared: 9, open: 0, eclipseKeys: 0, amiusCleared: false, held: 0 }
const nothing: CursedCityStatus = {
  accountId: 7,
  rotationRevision: 1,
  keys: 0,
  difficulties: [
    { ...row, difficulty: 1 },
    { ...row, difficulty: 2 },
  ],
  questRewardsReady: false,
}
const withReward = { ...nothing, questRewardsReady: true }
const withAmius = { ...nothing, difficulties: nothing.difficulties.map(one => ({ ...one, eclipseKeys: 3 })) }

/** The game gives one answer after the other. */
function open(...answers: (CursedCityStatus | Error)[]) {
  let now = 0
  const read = async () => {
    const answer = answers.shift()
    if (!answer || answer instanceof Error) throw answer ?? new Error('Asked too often.')
    return answer
  }
  const checks = new CursedCityChecks(read, () => now)
  const client = { sessionId: 'session' } as ObservedClient
  const ask = (parts: Partial<CursedCityQuestion> = {}) => {
    return { client, accountId: 7, visit: null, policy: cursedCityDefaults, now, ...parts }
  }
  return {
    answers,
    client,
    isReady: (parts?: Partial<CursedCityQuestion>) => checks.isReady(ask(parts)),
    refresh: (parts?: Partial<CursedCityQuestion>) => checks.refresh(ask(parts)),
    wait: (ms: number) => (now += ms),
  }
}

test('the game is asked once, and work that it tells of counts for half a minute', async () => {
  const { isReady, refresh, answers, wait } = open(withReward, nothing)
  assert.deepEqual(await Promise.all([refresh(), refresh()]), [true, false])
  assert.deepEqual([isReady(), answers.length], [true, 1])
  wait(30_000)
  assert.equal(isReady(), false)
  assert.equal(await refresh(), false)
  assert.equal(answers.length, 0)
})

test('without work or an answer it is asked again after a minute, or after another visit', async () => {
  const { isReady, refresh, answers, wait } = open(new Error('unread'), nothing, withReward)
  await refresh()
  wait(59_999)
  await refresh()
  assert.equal(answers.length, 2)
  wait(1)
  await refresh()
  assert.equal(await refresh({ visit: 'another' }), true)
  assert.deepEqual([isReady({ visit: 'another' }), isReady()], [true, false])
})

test('Amius counts only while he is to be fought', async () => {
  const { isReady, refresh } = open(withAmius)
  await refresh()
  assert.equal(isReady(), false)
  assert.equal(isReady({ policy: { ...cursedCityDefaults, amiusEnabled: true } }), true)
})

test('an answer for an earlier session counts for nothing', async () => {
  const { isReady, refresh, client } = open(withReward)
  const answer = refresh()
  client.sessionId = 'next'
  assert.equal(await answer, false)
  assert.equal(isReady(), false)
})
