import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CursedCityStatus } from '../../shared/cursed-city-status.ts'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { CursedCityChecks } from './cursed-city-checks.ts'

const row = { total: 1, cleared: 0, open: 0, held: 0, eclipseKeys: 3, amiusCleared: false }
const amius: CursedCityStatus = {
  accountId: 7,
  rotationRevision: 1,
  keys: 0,
  difficulties: [
    { ...row, difficulty: 1 as const },
    { ...row, difficulty: 2 as const },
  ],
  questRewardsReady: false,
}

function ask(answer: () => Promise<CursedCityStatus>) {
  let now = 0
  let asked = 0
  const checks = new CursedCityChecks(
    () => {
      asked++
      return answer()
    },
    () => now,
  )
  const client = { pid: 1, sessionId: 'session' } as ObservedClient
  const question = (parts = {}) => ({ client, accountId: 7, visit: null, policy: cursedCityDefaults, ...parts })
  return {
    client,
    refresh: () => checks.refresh(question()),
    isReady: (parts?: object) => checks.isReady(question(parts)),
    count: () => asked,
    pass: (ms: number) => {
      now += ms
    },
  }
}

test('an answer counts for half a minute, for the visit after which it was asked', async () => {
  const city = ask(async () => amius)
  const first = city.refresh()
  assert.equal(await city.refresh(), false)
  assert.equal(await first, true)
  assert.equal(city.count(), 1)
  const policy = { ...cursedCityDefaults, amiusEnabled: true }
  assert.equal(city.isReady({ policy }), true)
  assert.equal(city.isReady(), false)
  assert.equal(city.isReady({ policy, visit: 'later' }), false)
  city.pass(30_000)
  assert.equal(city.isReady({ policy }), false)
})

test('a failure is no work, and is not repeated for a minute', async () => {
  const city = ask(() => Promise.reject(new Error('No.')))
  assert.equal(await city.refresh(), false)
  city.pass(59_999)
  await city.refresh()
  assert.equal(city.count(), 1)
  city.pass(1)
  await city.refresh()
  assert.equal(city.count(), 2)
})

test('an answer for a client that has changed counts nothing', async () => {
  const city = ask(async () => amius)
  const answer = city.refresh()
  city.client.sessionId = 'next'
  assert.equal(await answer, false)
})
