import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import type { ArenaMode } from '../../shared/requests.ts'
import { RUN_ORDER_AREAS } from '../../shared/run-order.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import type { AppWindow, Sender } from '../../shell/platform.ts'
import { PatientRequests } from './patient-requests.ts'
import { type SettingsRequestServices, settingsRequests } from './requests.ts'
import { openSettingsStores, type SettingsStores } from './stores.ts'

let profile: string
let stores: SettingsStores
let news: unknown[]

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'corva-settings-requests-'))
  stores = openSettingsStores(name => join(profile, name))
  news = []
})
afterEach(() => {
  stores.dailyPolicy.close()
  rmSync(profile, { recursive: true })
})

const requestsWith = (services: Partial<SettingsRequestServices>) =>
  settingsRequests(stores, {
    demo: false,
    announce: (...announcement: unknown[]) => news.push(announcement),
    save: new PatientRequests().save,
    ...services,
  } as SettingsRequestServices)

test('two changes of one record that were on their way together both count', () => {
  const { saveDailyPolicy, saveGrimForestPolicy } = requestsWith({})
  const account = { pid: 1, sessionId: 'one', accountId: 7 }
  saveDailyPolicy(account, { dailyQuestsEnabled: true })
  const { dailyQuestsEnabled, arenaFarmingEnabled } = saveDailyPolicy(account, { arenaFarmingEnabled: true })
  assert.deepEqual([dailyQuestsEnabled, arenaFarmingEnabled], [true, true])
  saveGrimForestPolicy(7, { mimicsEnabled: true })
  const { mimicsEnabled, enabled } = saveGrimForestPolicy(7, { enabled: true })
  assert.deepEqual([mimicsEnabled, enabled], [true, true])
})

test('a Classic Arena save tells every window how the rules read from now on', () => {
  const { saveClassicArenaSettings: save } = requestsWith({})
  assert.equal(save(7, { ...classicArenaDefaults, avoidChampionIds: [123] }), undefined)
  assert.throws(() => save(7, { ...classicArenaDefaults, battleLimit: -1 }))
  assert.deepEqual(news, [[7, 'classic-arena', { ...classicArenaDefaults, avoidChampionIds: [120] }]])
})

test('a weekly reward switch is announced under the name of its arena, a refused one not at all', () => {
  const requests = requestsWith({
    scheduleQuestRewardsCheck: () => news.push('quest rewards'),
    schedulePlaytimeRewardsCheck: () => news.push('hourly gifts'),
  })
  const on = { collectRewards: true }
  const refusal = { message: 'Invalid weekly Arena reward source.' }
  assert.throws(() => requests.getArenaWeeklySettings(7, 'constructor' as ArenaMode), refusal)
  assert.throws(() => requests.saveArenaWeeklySettings(7, 'tag', { ...on, more: 1 } as typeof on))
  requests.saveArenaWeeklySettings(7, 'tag', on)
  requests.savePlaytimeRewardsSettings(on)
  assert.deepEqual(news, [[7, 'tag-arena-weekly', on], 'hourly gifts'])
  assert.deepEqual(requests.getArenaWeeklySettings(7, 'tag'), on)
  assert.deepEqual(requests.getArenaWeeklySettings(7, 'classic'), { collectRewards: false })
})

test('the window can ask for what any store holds', () => {
  const asked = new Set<unknown>()
  const get = (all: SettingsStores, name: keyof SettingsStores) => asked.add(name) && all[name]
  const watched = new Proxy(stores, { get } as ProxyHandler<SettingsStores>)
  const requests = settingsRequests(watched, {} as SettingsRequestServices)
  for (const mode of ['classic', 'tag'] as const) requests.getArenaWeeklySettings(7, mode)
  assert.deepEqual(
    Object.keys(stores).filter(name => !asked.has(name)),
    [],
  )
})

test('a Run order that the window kept is taken by its own mode, once', () => {
  const live = requestsWith({})
  const plan = { order: [...RUN_ORDER_AREAS].reverse(), enabled: {} }
  assert.throws(() => live.importRunOrder('yes' as never, 7, plan), { message: 'Invalid Run Order mode.' })
  live.importRunOrder(true, 7, plan)
  assert.ok(!existsSync(join(profile, 'run-order')))
  live.importRunOrder(false, 7, plan)
  live.importRunOrder(false, 7, { ...plan, order: RUN_ORDER_AREAS })
  assert.deepEqual(live.getRunOrder(7), plan)
})

test('a sell setup comes from the file that the operator chooses', async () => {
  const chosen = join(profile, 'rules.json')
  writeFileSync(chosen, '{"app":"RSL-Xtender","kind":"sell-setup","version":3,"sets":{}}')
  const window = { destroyed: false } as AppWindow
  const answers = [null, chosen]
  const chooseFile = async (_dialog: unknown, owner: AppWindow | null) => {
    assert.equal(owner, window)
    return answers.shift() ?? null
  }
  const { chooseGearSellFile } = requestsWith({ chooseFile })
  const choose = () => chooseGearSellFile({ window } as Sender, 7)
  assert.deepEqual(await choose(), { canceled: true, settings: stores.gearSell.settings(7) })
  assert.deepEqual(news, [])
  const { canceled, settings } = await choose()
  assert.deepEqual([canceled, settings.sourcePath], [false, chosen])
  assert.deepEqual(news, [[7, 'gear-sell', settings]])
})
