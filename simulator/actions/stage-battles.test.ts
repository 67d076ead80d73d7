/*
 * Plays battles, crafts and a day in the Grim Forest on a simulated account and checks them
 * against the rules that a player has saved. The settings are written as files into the folders
 * that the actions read, so the path from file to behaviour is tested too. One test then opens the
 * same folders with the stores of the core, to show that both sides agree on what the files mean.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { DungeonReplayStore } from '../../app/core/settings/dungeon-replay-store.ts'
import { FactionWarsStore } from '../../app/core/settings/faction-wars-store.ts'
import { ForgeStore } from '../../app/core/settings/forge-store.ts'
import type { ActionName } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { openCrypts } from '../game/account.ts'
import { ACCOUNT, playGame } from './test-play.ts'

/** A Friday, whose advanced quests ask for the Forge. */
const FRIDAY = Date.UTC(2026, 10, 27, 12)
const SATURDAY = FRIDAY + 86_400_000
/**
 * The crypts depend on the day, so an open one is asked for instead of being fixed here. Its id is
 * also the resource type of its keys, as the price below shows.
 */
const [crypt = 0] = openCrypts(FRIDAY)

interface Case {
  action: ActionName
  at?: number
  folder: string
  settings: object
  /** What each run costs. */
  price: [type: number, amount: number]
  /** How many runs the rules allow. */
  runs: number
  quest?: number
}

/**
 * The number of runs follows from the limits. A limit of 9 keys allows two battles at 4, as a
 * third would make 12; a limit of 50 energy allows three at 16, as a fourth would make 64. The
 * Cursed City is bounded by the three keys in stock.
 */
const cases: Case[] = [
  {
    action: 'faction-wars-daily',
    folder: 'CORVA_FACTION_WARS_ROOT',
    settings: { crypts: [{ cryptId: crypt, difficultyId: 0, stageNumber: 0, dailyKeyLimit: 9 }] },
    price: [crypt, 4],
    runs: 2,
    quest: 5362002,
  },
  {
    action: 'dungeon-replay',
    folder: 'CORVA_DUNGEON_REPLAY_ROOT',
    settings: { dailyEnergyLimit: 50, stages: [{ regionId: 206, difficultyId: 9, stageNumber: 20 }] },
    price: [resource.energy, 16],
    runs: 3,
    quest: 5362003,
  },
  {
    action: 'forge-craft',
    folder: 'CORVA_FORGE_ROOT',
    settings: { recipeIds: [37010], dailyAttempts: 1 },
    price: [resource.silver, 50_000],
    runs: 1,
    quest: 5367000,
  },
  {
    action: 'cursed-city-daily',
    at: SATURDAY,
    folder: 'CORVA_CURSED_CITY_ROOT',
    settings: {},
    price: [resource.cursedCityKey, 1],
    runs: 3,
    quest: 5368000,
  },
]

for (const { action, at = FRIDAY, folder, settings, price, runs, quest } of cases)
  test(`${action} follows the saved rules, pays and counts for its quest`, async () => {
    // There is more energy and silver than the rules let the actions spend, so it is the daily
    // limits that stop them: 200,000 silver would pay for four crafts.
    const { act, account, world } = playGame(at, { [resource.energy]: 100, [resource.silver]: 200_000, 601: 50 })
    mkdirSync(join(world.folder, folder))
    writeFileSync(join(world.folder, folder, `${ACCOUNT}.settings.json`), JSON.stringify(settings))
    const [type, each] = price
    // Set in each case, though only the Cursed City spends these keys.
    account().stock.set(resource.cursedCityKey, 3, world.now)
    const before = account().stock.amount(type)
    const progress = () =>
      account().quests.find(({ PrototypeId }) => PrototypeId === quest)?.Objectives[0]?.CountCollected
    // An absent quest would give undefined and fail here, so this also proves that the day has the
    // quest.
    assert.equal(progress(), 0)
    const exits = []
    for (let times = runs; times > 0; times--) exits.push((await act(action)).exit)
    assert.deepEqual(exits, Array(runs).fill(0))
    assert.ok((progress() ?? 0) > 0)
    // One run too many: its exit code doesn't matter, since some actions throw and the city prints
    // a noop, but it must not cost anything.
    await act(action)
    assert.equal(before - account().stock.amount(type), runs * each)
  })

test('what the engine remembers of its battles and crafts is what the core reads', async () => {
  const { act, world } = playGame(FRIDAY, { [resource.energy]: 100, [resource.silver]: 200_000, 601: 50 })
  // Leaves out the Cursed City, the last case, whose attempts are not read back here.
  for (const { folder, settings, action } of cases.slice(0, 3)) {
    mkdirSync(join(world.folder, folder))
    writeFileSync(join(world.folder, folder, `${ACCOUNT}.settings.json`), JSON.stringify(settings))
    await act(action)
  }
  const root = (folder: string) => join(world.folder, folder)
  // A battle is written down before it begins and completed afterwards; false shows that the
  // completed row has replaced the open one.
  assert.equal(new FactionWarsStore(root('CORVA_FACTION_WARS_ROOT')).pendingFinish(ACCOUNT, FRIDAY), false)
  assert.equal(new DungeonReplayStore(root('CORVA_DUNGEON_REPLAY_ROOT')).pendingFinish(ACCOUNT, FRIDAY), false)
  const activity = new ForgeStore(root('CORVA_FORGE_ROOT')).activity(ACCOUNT, FRIDAY)
  assert.deepEqual(activity, { used: 1, pending: false, creditHolds: [] })
})

test('a day in the Grim Forest goes step by step, until its energy is spent', async () => {
  const { act, account, client, world } = playGame(FRIDAY)
  const steps: (string | undefined)[] = []
  for (;;) {
    const { exit, lines } = await act('grim-forest-daily')
    // Exit code 3 means that nothing was done, which is how the day ends; the loop has no other
    // way out.
    if (exit === 3) break
    steps.push(/action=(\S+)/.exec(lines.at(-1) ?? '')?.[1])
    world.now += 1000
  }
  const count = (step: string) => steps.filter(name => name === step).length
  assert.deepEqual([steps[0], steps.at(-1), count('reveal')], ['bastion-entry', 'bastion-return', 20])
  // Each battle needs its result dismissed, so the two steps must occur equally often, and at
  // least once.
  assert.ok(count('team') > 0 && count('team') === count('finish-dismiss'))
  assert.equal(account().stock.amount(resource.distortedEnergy), 0)
  assert.ok(client().screens.includes('VillageContext'))
})
