import assert from 'node:assert/strict'
import test from 'node:test'
import { demoRosterSnapshot, demoSnapshot, demoStartedAt, demoTabs } from './demo-fixtures.ts'
import { validateSnapshot } from './snapshot-validation.ts'

const stateOf = (pid: number, tick: number, now?: number) => demoSnapshot(pid, tick, now).snapshot.state
const statusOf = (pid: number, tick: number, id: string) =>
  stateOf(pid, tick).Capabilities.find(({ Id }) => Id === id)?.Status

test('every sample keeps the contract, at any time of day', () => {
  for (const { pid } of demoTabs()) {
    for (let hour = 0; hour < 24; hour++) {
      const { snapshot } = demoSnapshot(pid, hour, demoStartedAt + hour * 3_600_000)
      assert.equal(validateSnapshot(snapshot, pid), null, `${pid} at hour ${hour}`)
    }
    assert.equal(validateSnapshot(demoRosterSnapshot(pid).snapshot, pid), null, `roster of ${pid}`)
  }
})

test('the screens of a client change from pass to pass, and what can be read with them', () => {
  const screens = [4, 5, 6, 7].map(tick => stateOf(101, tick).Views?.map(view => view.ContextClass))
  assert.deepEqual(screens, [['ClassicArenaDialogContext'], [], ['QuestsDialogContext'], undefined])
  assert.deepEqual(
    [4, 5, 6, 7].map(tick => statusOf(101, tick, 'arena.classic')),
    ['available', 'inactive', 'inactive', 'inactive'],
  )
  assert.deepEqual(
    [4, 5, 6, 7].map(tick => statusOf(101, tick, 'views')),
    ['available', 'available', 'available', 'error'],
  )
  assert.deepEqual(
    [2, 3].map(tick => stateOf(102, tick).Arena?.DraftError),
    [null, 'No draft open.'],
  )
})

test('the Demon Lord key of one client regenerates during the first six hours', () => {
  const keyAfter = (hours: number) => {
    const account = stateOf(102, 1, demoStartedAt + hours * 3_600_000).Account
    return [account?.ResourceBalances[0]?.Amount, account?.DemonLord.NextKeyAtUtc]
  }
  assert.deepEqual(keyAfter(5.9), [1, new Date(demoStartedAt + 6 * 3_600_000).toISOString()])
  assert.deepEqual(keyAfter(6), [2, null])
})

test('a blocked client shows neither account nor roster', () => {
  const { state } = demoRosterSnapshot(103).snapshot
  assert.deepEqual([state.Account, state.Arena, state.Views, state.Roster], [null, null, null, null])
  assert.equal(state.Status, 'access-unavailable')
})

test('rosters hold two champions of one type, and one in training', () => {
  const heroesOf = (pid: number) => demoRosterSnapshot(pid).snapshot.state.Roster?.Heroes ?? []
  assert.deepEqual(
    heroesOf(104).map(hero => hero.TypeId),
    [10101, 20201, 30301, 40401, 10101],
  )
  assert.deepEqual(
    heroesOf(105).map(hero => hero.InBathhouse),
    [false, false, false, true],
  )
})

test('a sample belongs to its caller', () => {
  const first = stateOf(104, 1)
  const before = structuredClone(first)
  for (const view of first.Views ?? []) view.State = 9
  first.Quests?.Quests.splice(0)
  assert.deepEqual(stateOf(104, 1).Views, before.Views)
  assert.deepEqual(stateOf(104, 1).Quests, before.Quests)
})
