import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { AccountJsonStore } from './account-json-store.ts'
import { openSettingsStores } from './stores.ts'

const ACCOUNT = 7
const ROUNDS = 200
const READS = 50

/** How much the stores add to asking the file system whether anything changed. */
export async function bench() {
  const profile = mkdtempSync(join(tmpdir(), 'corva-settings-bench-'))
  const stores = openSettingsStores(name => join(profile, name))
  const { classicArena, gearSell, playtimeRewards, dailyPolicy } = stores
  const accountStores = Object.values(stores).filter(store => store instanceof AccountJsonStore)

  classicArena.save(ACCOUNT, classicArenaDefaults)
  for (const store of accountStores) store.save(ACCOUNT, store.settings(ACCOUNT))
  playtimeRewards.save({ collectRewards: true })
  dailyPolicy.save(ACCOUNT, dailyPolicy.settings(ACCOUNT))
  const sellSetup = join(profile, 'rules.json')
  writeFileSync(sellSetup, '{"app":"RSL-Xtender","kind":"sell-setup","version":3,"sets":{}}')
  gearSell.importFile(ACCOUNT, sellSetup)
  rmSync(sellSetup)
  // Files that changed just now are not kept yet.
  await wait(50)

  const names = readdirSync(profile, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.json'))
  const files = names.map(name => join(profile, name))
  const askFileSystem = () => {
    for (const file of files) statSync(file)
  }
  const readAll = () => {
    for (const store of accountStores) store.settings(ACCOUNT)
    gearSell.settings(ACCOUNT)
    playtimeRewards.collectRewards()
    dailyPolicy.settings(ACCOUNT)
  }
  const ratio = quickest(readAll) / quickest(askFileSystem)
  dailyPolicy.close()
  rmSync(profile, { recursive: true })
  return [{ name: `All settings of an account, in status calls of its ${files.length} files`, ratio, atMost: 1.5 }]
}

/** The best of many rounds: what disturbs a round only ever adds to it. */
function quickest(work: () => void): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    for (let read = 0; read < READS; read++) work()
    return performance.now() - start
  })
  return Math.min(...times)
}
