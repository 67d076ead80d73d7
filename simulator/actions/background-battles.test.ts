/*
 * Plays whole actions against a simulated game and checks both the lines they print and the
 * account state they leave. Battles handed to the game run on the simulated clock, so a test
 * starts them, moves `world.now` forward and then collects with `multibattle-rewards`. Each test
 * builds its own game with `playGame`, so no stock or ledger carries over between tests.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { backgroundResolutionFrame } from '../../app/shared/action-runs.ts'
import type { ActionName } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { faultText } from '../../app/shared/shape.ts'
import { DAY_MS } from '../../app/shared/time.ts'
import { playGame } from './test-play.ts'

/**
 * `Date.UTC` counts months from 0, so 10 is November. The weekday matters because `raidFortress`
 * buys keys only when `getUTCDay()` is 0.
 */
const THURSDAY = Date.UTC(2026, 10, 26, 12)
const SUNDAY = Date.UTC(2026, 10, 29, 12)
const KEYS = {
  [resource.energy]: 300,
  [resource.gem]: 1000,
  [resource.fortressKey]: 6,
  [resource.doomTowerGoldKey]: 10,
  [resource.doomTowerSilverKey]: 7,
}

/**
 * The trailing bar in the prefix keeps `background` from matching a `background-resolution` line.
 * Without a match the result is null, and a caller that reads a member of it fails there.
 */
function frameIn(lines: string[], kind: string) {
  const prefix = `desktop-action: ${kind}|`
  return JSON.parse(lines.find(line => line.startsWith(prefix))?.slice(prefix.length) ?? 'null')
}

/**
 * The silver row starts with 7 keys: two keys a battle give three battles, so 6 are spent and one
 * stays. The gold row spends 4 of 10 keys because the floors ahead, not the keys, limit that
 * climb.
 */
const battles: [action: ActionName, key: number, spent: number, periodId: string][] = [
  ['campaign-daily', resource.energy, 3 * 8, '2026-11-27T00:00:00.000Z'],
  ['iron-twins', resource.fortressKey, 6, '2026-11-26'],
  ['doom-tower-progression', resource.doomTowerGoldKey, 4, '2026-11-26T00:00:00.000Z'],
  ['doom-tower-silver', resource.doomTowerSilverKey, 6, '2026-11-26T00:00:00.000Z'],
]

for (const [action, key, spent, periodId] of battles)
  test(`${action} leaves its battles to the game, which fights them until somebody collects the rewards`, async () => {
    const { act, account, read, world } = playGame(THURSDAY, KEYS)
    // Short steps let every battle end within the 1000 ms added further down.
    world.scenario = { ...world.scenario, stepMs: 1 }
    account().doomTower.passed[2].floors = 25
    const amount = () => account().stock.amount(key)
    const before = amount()
    const { exit, lines } = await act(action)
    const { runId, stageId, ...frame } = frameIn(lines, 'background')
    assert.equal(exit, 0)
    assert.deepEqual([frame.action, frame.periodId], [action, periodId])
    assert.equal(read().DoomTower.Background?.StateId, 1)
    // Collecting too early only defers; the run must still be there for the pickup below.
    assert.deepEqual((await act('multibattle-rewards')).lines, ['multibattle-rewards: deferred (battle active)'])

    world.now += 1000
    // The price shows up after the clock has moved, since `handOff` itself spends nothing.
    assert.deepEqual([amount(), read().DoomTower.Background?.Collectable], [before - spent, true])
    const pickup = await act('multibattle-rewards')
    const resolution = frameIn(pickup.lines, 'background-resolution')
    assert.equal(faultText(backgroundResolutionFrame, resolution, 'frame'), null)
    assert.deepEqual([resolution.runId, resolution.stageId, resolution.status], [runId, stageId, 'collected'])
    const { RunId, Collectable } = read().DoomTower.Background ?? assert.fail()
    assert.deepEqual([RunId, Collectable], [runId, false], 'the place stays as it is until other battles begin')
    // A second pickup finds nothing uncollected and reports the idle cause instead of paying
    // twice.
    assert.equal(
      frameIn((await act('multibattle-rewards')).lines, 'background-resolution').cause,
      'idle-all-ledgers-settled',
    )
  })

test('on a Sunday the fortress keys are bought anew, once', async () => {
  const { act, account, world } = playGame(SUNDAY, KEYS)
  world.scenario = { ...world.scenario, stepMs: 1 }
  const spentGems = []
  // The pickup inside each round is needed: uncollected battles would block the next raid, and the
  // refill is marked as used only when the run is settled. The second round therefore has neither
  // keys nor a refill left.
  for (let times = 2; times > 0; times--) {
    const gems = account().stock.amount(resource.gem)
    const { error } = await act('iron-twins', { sundayKeys: true })
    world.now += 1000
    await act('multibattle-rewards')
    spentGems.push(error?.code ?? gems - account().stock.amount(resource.gem))
  }
  assert.deepEqual(spentGems, [150, 'IRON_TWINS_NO_KEYS'])
})

test('the Demon Lord gives his chests first, then takes a key for each difficulty that lacks damage', async () => {
  const { act, account, read, world } = playGame(THURSDAY, { [resource.demonLordKey]: 2 })
  // Two waiting chests make the first visit claim only, so both keys are still there for the two
  // fights.
  account().demonLord.unclaimed = [5, 4]
  assert.deepEqual((await act('demon-lord-daily')).lines, ['demon-lord-chests: claimed difficulties=2'])
  assert.equal(read().DemonLord.PendingChestDifficultyCount, 0)
  const fought = []
  for (let times = 2; times > 0; times--) fought.push((await act('demon-lord-daily')).result)
  assert.ok(fought.every(({ keysSpent, damage, cumulativeDamage }) => keysSpent === 1 && cumulativeDamage >= damage))
  assert.deepEqual((await act('demon-lord-daily')).lines, ['Demon Lord has no eligible key (no-keys).'])
  const damage = read().DemonLord.Difficulties.reduce((sum, { OwnAttack }) => sum + (OwnAttack?.GivenDamage ?? 0), 0)
  assert.equal(damage, fought[0].damage + fought[1].damage)
  // A day later the damage dealt above has turned into chests to claim.
  world.now += DAY_MS
  assert.ok((read().DemonLord.PendingChestDifficultyCount ?? 0) > 0)
})

test('a secret room and a boss are fought at once, and paid with one key each', async () => {
  const { act, account, read } = playGame(THURSDAY, KEYS)
  // With nine floors passed the next one holds a boss, which `climb` fights itself. The floor
  // count is thus 10 at once, without a pickup.
  account().doomTower.passed[2].floors = 9
  await act('doom-tower-progression')
  await act('doom-tower-secret-room')
  assert.equal(account().doomTower.passed[2].floors, 10)
  const [hard] = read().DoomTower.Difficulties
  assert.deepEqual(
    hard?.Rooms.filter(room => room.Completed).map(room => room.ChamberNumber),
    [1],
  )
  const { stock } = account()
  assert.deepEqual([stock.amount(resource.doomTowerGoldKey), stock.amount(resource.doomTowerSilverKey)], [9, 6])
})
