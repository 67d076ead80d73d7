import { setTimeout as wait } from 'node:timers/promises'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import { doomTowerDefaults } from '../../shared/settings/doom-tower.ts'
import { grimForestDefaults } from '../../shared/settings/grim-forest.ts'
import { tagArenaDefaults } from '../../shared/settings/tag-arena.ts'
import type { SettingsStores } from '../settings/stores.ts'
import { gatherFacts } from './gather-facts.ts'
import { evaluateRoutine } from './objective-selection.ts'
import { readRoutinePolicies } from './routine-policies.ts'
import { openDemoRoutine } from './test-routine.ts'

const ROUNDS = 500

/** What a look at an account costs, in milliseconds, with every area on and all files asked. */
export async function bench() {
  const { routine, settings, identity, client, snapshot, stop } = openDemoRoutine()
  const { accountId } = identity
  switchOn(settings, accountId)
  // Files that changed just now are not kept yet.
  await wait(50)
  const look = () => {
    const policies = readRoutinePolicies(settings, accountId)
    evaluateRoutine(gatherFacts(routine.parts, { client, snapshot, policies, user: 'start' }))
  }
  const evaluation = median(look)
  const status = median(() => routine.status(identity))
  stop()
  return [
    { name: 'Milliseconds for one evaluation of an account by its routine', ratio: evaluation, atMost: 2 },
    { name: 'Milliseconds for the routine status of an account', ratio: status, atMost: 2 },
  ]
}

function switchOn(settings: SettingsStores, accountId: number): void {
  settings.dailyPolicy.save(accountId, {
    dailyQuestsEnabled: true,
    firstObjective: 'tavern-upgrade',
    arenaFarmingEnabled: true,
    gearAscensionEnabled: true,
  })
  settings.classicArena.save(accountId, classicArenaDefaults)
  settings.cursedCity.save(accountId, { ...cursedCityDefaults, enabled: true })
  settings.doomTower.save(accountId, { ...doomTowerDefaults, progressionEnabled: true })
  settings.grimForest.save(accountId, { ...grimForestDefaults, enabled: true })
  settings.ironTwins.save(accountId, { enabled: true, purchaseSundayKeys: true })
  settings.tagArena.save(accountId, { ...tagArenaDefaults, enabled: true })
  const { dungeonReplay, factionWars, forge, liveArena, runOrder } = settings
  for (const store of [dungeonReplay, factionWars, forge, liveArena])
    store.save(accountId, { ...store.settings(accountId), enabled: true })
  runOrder.save(accountId, { ...runOrder.settings(accountId), enabled: { 'Demon Lord': true } })
}

function median(work: () => void): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  return times.sort((a, b) => a - b)[ROUNDS / 2] as number
}
