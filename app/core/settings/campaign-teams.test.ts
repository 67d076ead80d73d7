import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, afterEach, mock, test } from 'node:test'
import type { LegResult } from '../../shared/observation.ts'
import type { RosterHeroObservation } from '../../shared/snapshot/roster.ts'
import { scanNewFiles } from '../files/test-scanner.ts'
import { fetchSnapshot } from '../observation/fetch-snapshot.ts'
import { CampaignTeams } from './campaign-teams.ts'
import { copyTeam } from './copy/campaign-team-copy.ts'
import { PatientRequests } from './patient-requests.ts'
import { type SettingsRequestServices, settingsRequests } from './requests.ts'
import { openSettingsStores } from './stores.ts'
import { observeTestGame } from './test-observed-game.ts'

mock.method(console, 'log', () => {})

const observed = await observeTestGame({ champions: 40 })
await observed.observe()
const { game, bindings, identity, client } = observed
const accountId = 70_001
const root = mkdtempSync(join(tmpdir(), 'corva-team-'))
const stores = openSettingsStores(name => join(root, name))
const store = stores.campaignTeam
const file = store.file(accountId)

/** What a test waits in place of the real time. */
let patience: number | null = null
let whileReading: () => unknown = () => {}
let now = 0
const teams = new CampaignTeams({
  bindings,
  store,
  save: new PatientRequests().save,
  now: () => Date.now() + now,
  async readRoster(pid, port, timeoutMs): Promise<LegResult> {
    const result = await fetchSnapshot(pid, port as number, 'roster', patience ?? timeoutMs)
    await whileReading()
    return result
  },
})
const requests = settingsRequests(stores, {
  campaignTeams: teams,
  championCatalog: async () => ({ names: {}, rarity: {}, auras: {}, provenance: {} }),
} as SettingsRequestServices)
const { Heroes: roster } = await requests.getRoster(identity())
const idsOf = (heroes: RosterHeroObservation[]) => heroes.map(hero => hero.Id)
const ready = idsOf(roster.filter(hero => !hero.InStorage))
const [inVault = 0] = idsOf(roster.filter(hero => hero.InStorage))
const team = ready.slice(0, 4)
const otherTeam = [...team].reverse()

after(async () => {
  stores.dailyPolicy.close()
  rmSync(root, { recursive: true })
  await observed.stop()
})
afterEach(() => {
  whileReading = () => {}
  now = 0
  patience = null
  game.change({ clients: { 7001: { answers: null } } })
  store.clear(accountId)
})

const unavailable = (sentence: string) => ({ message: `CAMPAIGN_TEAM_UNAVAILABLE: ${sentence}` })

test('a team is saved in slot order, and cleared again', async () => {
  assert.deepEqual(await requests.saveCampaignTeam(identity(), otherTeam), otherTeam)
  assert.equal(readFileSync(file, 'utf8'), JSON.stringify({ version: 1, accountId, heroIds: otherTeam }))
  assert.deepEqual(await requests.saveCampaignTeam(identity(), team), team)
  assert.deepEqual(requests.getCampaignTeam(identity()), team)
  assert.equal(requests.clearCampaignTeam(identity()), null)
  assert.equal(requests.getCampaignTeam(identity()), null)
})

test('a team whose file a virus scanner holds is saved when it can be', async t => {
  scanNewFiles(t, root, 300)
  assert.deepEqual(await requests.saveCampaignTeam(identity(), team), team)
  assert.deepEqual(requests.getCampaignTeam(identity()), team)
})

for (const [name, slots, sentence] of [
  [
    'in the vault',
    [...team.slice(0, 2), inVault, ...team.slice(3)],
    `Slot 3: champion ${inVault} is ineligible (vault or training).`,
  ],
  ['that is not there', [9e8, ...team.slice(1)], `Slot 1: champion 900000000 is missing from this account's roster.`],
  ['that is there twice', [...team.slice(1), ...team.slice(3)], 'Choose four distinct owned champions in slot order.'],
] as const)
  test(`a champion ${name} is refused`, async () => {
    await assert.rejects(async () => requests.saveCampaignTeam(identity(), slots), unavailable(sentence))
    assert.ok(!existsSync(file))
  })

test('a client that restarts during the read saves nothing', async () => {
  whileReading = () => {
    game.change({ clients: { 7001: { startedUtc: '2027-01-01T00:00:00Z' } } })
    return observed.observe()
  }
  await assert.rejects(async () => requests.saveCampaignTeam(identity(), team), /DAILY_POLICY_SESSION_MISMATCH/)
  assert.ok(!existsSync(file))
})

for (const [name, happens, sentence] of [
  [
    'the observer moves',
    () => {
      client().port = 1
    },
    'The roster or client lifetime changed. Refresh the roster.',
  ],
  [
    'half a minute passes',
    () => {
      now += 30_000
    },
    'The roster or client lifetime changed. Refresh the roster.',
  ],
  [
    'another team is saved',
    () => store.save(accountId, otherTeam),
    'The saved team changed while reading. Reload before saving.',
  ],
] as const)
  test(`nothing is saved when ${name} during the read`, async () => {
    const { port } = client()
    whileReading = happens
    await assert.rejects(async () => requests.saveCampaignTeam(identity(), team), unavailable(sentence))
    client().port = port
    assert.notDeepEqual(store.settings(accountId), team)
  })

test('a roster that never comes is a failed read', async () => {
  game.change({ clients: { 7001: { answers: { roster: { never: true } } } } })
  patience = 50
  whileReading = () => {
    now += 30_000
  }
  await assert.rejects(
    async () => requests.getRoster(identity()),
    /^Error: CAMPAIGN_TEAM_UNAVAILABLE: ENGINE_CONNECT_REFUSED: Connection to the engine for PID 7001 failed/,
  )
})

const whole = { version: 1, accountId, heroIds: [1, 2, 3, 4] }
const notFour = 'A Campaign team requires four distinct positive champion instance IDs in slot order.'
const misshapen = 'Stored account ID, version or record shape is invalid.'
for (const [content, cause] of [
  [{ ...whole, more: 1 }, misshapen],
  [{ ...whole, accountId: 8 }, misshapen],
  [{ ...whole, heroIds: [1, 2, 3] }, notFour],
  [{ ...whole, heroIds: [1, 2, 3, 3] }, notFour],
] as const)
  test(`a damaged team holds the run until it is cleared: ${JSON.stringify(content)}`, async () => {
    writeFileSync(file, JSON.stringify(content))
    const refusal = unavailable(`Saved Campaign team for account ${accountId} is unreadable (${cause}).`)
    assert.equal(store.holdReason(accountId), refusal.message)
    await assert.rejects(async () => requests.saveCampaignTeam(identity(), team), refusal)
    store.clear(accountId)
    assert.equal(store.holdReason(accountId), null)
  })

const hero = (Id: number, TypeId: number, more: object = {}): RosterHeroObservation => ({
  Id,
  TypeId,
  Grade: 6,
  Level: 60,
  Locked: true,
  InStorage: false,
  InBathhouse: false,
  Marker: 0,
  ...more,
})

test('a team goes to another account only where there is no choice', () => {
  const rosterOf = (...Heroes: RosterHeroObservation[]) => ({ AccountId: 1, HeroCount: Heroes.length, Heroes })
  const source = rosterOf(hero(1, 10), hero(2, 10), hero(3, 20), hero(4, 30, { InBathhouse: true }), hero(5, 50))
  const destination = rosterOf(
    hero(11, 10),
    hero(12, 10, { InStorage: true }),
    hero(13, 20),
    hero(14, 20),
    hero(15, 30),
    hero(16, 51),
  )
  const copy = (...slots: number[]) => copyTeam(slots, source, destination, [11, 99, 98, 97])
  const { slots, rows, warnings } = copy(1, 2, 3, 4)
  assert.deepEqual(slots, [11, null, null, null])
  assert.deepEqual(
    warnings.map(warning => [warning.key, warning.code]),
    [
      ['slot-2', 'reused-champion'],
      ['slot-3', 'ambiguous-champion'],
      ['slot-4', 'ineligible-champion'],
    ],
  )
  assert.deepEqual(
    rows.map(row => [row.before, row.after, row.changed]),
    [
      [11, 11, false],
      [99, null, true],
      [98, null, true],
      [97, null, true],
    ],
  )
  assert.equal(copy(5).warnings[0]?.code, 'missing-champion')
  assert.equal(
    copy(6).warnings[0]?.message,
    'Campaign slot 1, source champion 6, exact TypeId unknown: missing-champion. Choose a different team or resolve the destination roster.',
  )
})
