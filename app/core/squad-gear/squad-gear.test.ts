/*
 * Tests the squad gear requests against a simulated game and its engine. The observed game is set
 * up once and shared, while each test gets its own temporary folder, gear services and account
 * identity, so stored catalogs do not carry over. Tests bend the engine's answers through
 * game.change, and afterEach takes that back. What the engine was asked to do is read from the
 * game's log.
 */
import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, afterEach, beforeEach, mock, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import type { Departure } from '../../../simulator/scenario.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import type { OpenFileDialog, Sender } from '../../shell/platform.ts'
import { fetchSnapshot } from '../observation/fetch-snapshot.ts'
import { CampaignTeamStore } from '../settings/campaign-team-store.ts'
import { CampaignTeams } from '../settings/campaign-teams.ts'
import { LiveArenaStore } from '../settings/live-arena-store.ts'
import { PatientRequests } from '../settings/patient-requests.ts'
import { observeTestGame } from '../settings/test-observed-game.ts'
import { openSquadGear } from './squad-gear.ts'
import { openHelperDatabase, putJson, xtenderSquad } from './test-presets.ts'

mock.method(console, 'log', () => {})

const observed = await observeTestGame({ clients: 2, champions: 200 })
// An account that no client shows is refused, so the game is observed once before beforeEach asks
// for one.
await observed.observe()
const { game, client, bindings, store } = observed
const campaignTeams = new CampaignTeams({
  bindings,
  store: new CampaignTeamStore('none'),
  save: new PatientRequests().save,
  readRoster: (pid, port) => fetchSnapshot(pid, port as number, 'roster'),
})
/**
 * The account of the client with process ID 7001, whose answers the tests change.
 */
const accountId = 70_001
const nothing = { teamId: null, squadId: null, liveScope: 'tags' } as const

let root: string
let dialogs: OpenFileDialog[]
let chosenFile: string | null
let gear: ReturnType<typeof openGear>
let account: AccountIdentity
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-gear-'))
  // SquadGearStore takes its default tool locations from the environment when it is constructed,
  // so this has to come before openGear; otherwise imports could look into the real folders of the
  // machine.
  Object.assign(process.env, { APPDATA: join(root, 'tools'), LOCALAPPDATA: join(root, 'tools') })
  dialogs = []
  chosenFile = null
  gear = openGear()
  account = gear.squadGearAccount(accountId)
})
afterEach(() => {
  // The game outlives the test, so an answer left in place would also reach the tests that follow.
  game.change({ clients: { 7001: { answers: null } } })
  rmSync(root, { recursive: true })
})
after(observed.stop)

function openGear(demo = false) {
  const liveArena = new LiveArenaStore(join(root, 'live-arena'))
  // The Live Arena test looks for champions with these two tags.
  liveArena.save(accountId, { ...liveArenaDefaults, selectedTags: [100, 300] })
  return openSquadGear({
    durablePath: name => join(root, name),
    store,
    bindings,
    settings: { campaignTeams, liveArena },
    // Keeps each dialog for later assertions and answers with chosenFile, where null means that
    // nothing was chosen.
    chooseFile: async dialog => {
      dialogs.push(dialog)
      return chosenFile
    },
    exe: observed.exe,
    demo,
  })
}

function answer(command: string, departure: Departure): void {
  game.change({ clients: { 7001: { answers: { [command]: departure } } } })
}

/**
 * The log also holds the starts of earlier tests, so callers compare with an earlier count or look
 * at the last entry.
 */
const started = (command: string) => game.log().filter(line => line.event === 'start' && line.name === command)
const catalogFile = () => join(root, 'squad-gear/squads.json')

test('an area shows the teams of the game, and says why it cannot', async () => {
  // Saved under the key of a crypt, the selection has to appear in cryptSelections as 501, while
  // the selection of faction-wars itself stays at nothing.
  gear.requests.saveSquadGearArea(account, 'faction-wars:501', { ...nothing, teamId: '201' })
  const view = await gear.requests.getSquadGearArea(account, 'faction-wars')
  assert.equal(view.teams.length, 15)
  assert.deepEqual(view.currentHeroIds, view.teams[0]?.heroIds)
  assert.deepEqual([view.teamIssue, view.liveTagHeroIds, view.selection], [null, null, nothing])
  assert.deepEqual(view.cryptSelections, { 501: { ...nothing, teamId: '201' } })
  assert.equal(Object.keys(view.heroTypes).length, 200)
  // The three answers fail at different points: the engine complains and exits with 1, a team
  // lacks its name, and the output is not JSON. Each time the area still resolves, with no teams
  // and the message as its issue.
  for (const [departure, teamIssue] of [
    [{ complains: 'No teams today.', exit: 1 }, 'No teams today.'],
    [{ prints: '{"teams":[{"id":"1","heroIds":[]}]}', exit: 0 }, 'The engine returned an invalid saved-team list.'],
    [{ prints: 'teams', exit: 0 }, 'The engine returned an invalid squad gear read.'],
  ] as const) {
    answer('squad-gear-inspect', departure)
    const { teams, teamIssue: issue } = await gear.requests.getSquadGearArea(account, 'demon-lord')
    assert.deepEqual([teams, issue], [[], teamIssue])
  }
})

test('the Live Arena shows the champions with the tags of its draft', async () => {
  const { Heroes } = (await campaignTeams.read(account)).roster
  // The expected champions are worked out from the roster itself: those outside storage that carry
  // tag 100 or 300.
  const tagged = Heroes.filter(hero => !hero.InStorage && [100, 300].includes(hero.Marker)).map(hero => hero.Id)
  // Two empty lists would be equal too, and the comparison below would then show nothing.
  assert.ok(tagged.length > 0)
  const { liveTagHeroIds } = await gear.requests.getSquadGearArea(account, 'live-arena')
  assert.deepEqual(liveTagHeroIds, tagged)
})

test('captured gear becomes a squad of its area, which the game then finds in order', async () => {
  const { requests } = gear
  const selection = { ...nothing, teamId: '2' }
  const { squads } = await requests.captureSquadGear(account, 'demon-lord', ' Worn ', selection)
  const [squad] = squads
  // The name was given as ' Worn ' and is stored without the spaces around it.
  assert.deepEqual([squads.length, squad?.name, squad?.source, squad?.area], [1, 'Worn', 'native', 'demon-lord'])
  const assigned = { ...selection, squadId: squad?.id ?? null }
  assert.deepEqual(requests.saveSquadGearArea(account, 'demon-lord', assigned), assigned)
  // The squad was captured for demon-lord, so another area must not accept it.
  assert.throws(() => requests.saveSquadGearArea(account, 'grim-forest', assigned), {
    message: 'The selected squad is unavailable in this area.',
  })
  const result = await requests.validateSquadGear(account, 'demon-lord', assigned)
  assert.deepEqual([result.champions, result.items, result.issues], [5, 45, []])
  // The first argument is the name of the command and is cut off; demon-lord is judged in the mode
  // full.
  assert.deepEqual(started('squad-gear-validate').at(-1)?.args?.slice(1), ['7001', '70001', 'full'])
  // A team that the game does not list is reported as an issue in the answer and does not reject
  // the request.
  const other = await requests.validateSquadGear(account, 'demon-lord', { ...assigned, teamId: '99' })
  assert.deepEqual(other.issues, ['The selected Raid team is unavailable.'])
  // One item fewer than the 45 that were sent: the reply is well formed, yet judgedGear must
  // refuse it for its count.
  answer('squad-gear-validate', { prints: '{"champions":5,"items":44,"issues":[]}', exit: 0 })
  await assert.rejects(requests.validateSquadGear(account, 'demon-lord', assigned), {
    message: 'The engine returned an invalid gear validation.',
  })
})

const notAsked = 'The captured gear does not match the selected champion IDs.'
// The last two cases reach different halves of the check in capturedGear. An empty list fails by
// its length; champion 2 in answer to a question about champion 1 has the right length and fails
// by its ID.
for (const [name, answers, refusal] of [
  [
    'a champion is gone',
    { 'squad-gear-inspect': { prints: '{"teams":[],"currentHeroIds":[1]}', exit: 0 } },
    'A champion is no longer in the roster.',
  ],
  ['the answer lacks a champion', { 'squad-gear-capture': { prints: '{"members":[]}', exit: 0 } }, notAsked],
  [
    'the answer names another one',
    {
      'squad-gear-inspect': { prints: '{"teams":[],"currentHeroIds":[1]}', exit: 0 },
      'squad-gear-capture': { prints: '{"members":[{"heroId":2,"artifactIds":[]}]}', exit: 0 },
    },
    notAsked,
  ],
] as const)
  test(`no gear is stored when ${name}`, async () => {
    game.change({ clients: { 7001: { answers } } })
    await assert.rejects(gear.requests.captureSquadGear(account, 'demon-lord', 'Worn', nothing), { message: refusal })
    // The folder is new for each test, so a catalog file could come only from this capture.
    assert.ok(!existsSync(catalogFile()))
  })

test('no gear is stored when the client restarts meanwhile', async () => {
  const { result } = client()
  assert.ok(result?.ok)
  const captures = started('squad-gear-capture').length
  // The delay holds the capture open long enough to change the client's start time underneath it.
  answer('squad-gear-capture', { afterMs: 1000 })
  const capture = gear.requests.captureSquadGear(account, 'demon-lord', 'Worn', nothing)
  // The change has to wait until the engine has started the capture. Made earlier, it would be
  // caught by a check in observe, whose message speaks of reading squad gear.
  while (started('squad-gear-capture').length === captures) await wait(5)
  const { snapshot } = result
  client().result = {
    ok: true,
    snapshot: { ...snapshot, state: { ...snapshot.state, StartedUtc: '2027-01-01T00:00:00Z' } },
  }
  await assert.rejects(capture, { message: 'The account process changed while capturing squad gear.' })
  // The client is shared with the tests that follow, so its former result is put back.
  client().result = result
  assert.ok(!existsSync(catalogFile()))
})

test('a file that the operator chooses is imported for the account; no choice changes nothing', async () => {
  const sender = { window: { destroyed: false } } as Sender
  // chosenFile is still null here, which stands for a dialog closed without a choice.
  assert.equal(await gear.requests.syncSquadGear(sender, account, 'xtender', true), null)
  assert.ok(!existsSync(catalogFile()))
  chosenFile = join(root, 'mine.json')
  putJson(chosenFile, { [accountId]: { version: 1, squads: [xtenderSquad('a', [1])] } })
  const catalog = await gear.requests.syncSquadGear(sender, account, 'xtender', true)
  assert.equal(catalog?.squads.length, 1)
  assert.deepEqual(gear.requests.getSquadGear(account), catalog)
  // The dialog without a choice was recorded first, so the second one is at index 1.
  assert.deepEqual(dialogs[1], {
    title: 'Select squads.json for Account 1',
    filter: { name: 'Gear squad catalog', extensions: ['json'] },
    startFolder: root,
  })
})

test("every account's squads are imported once in each launch, and what is missing is told", async () => {
  const tools = join(root, 'tools')
  const shown = accountOf(client().result) as SnapshotAccount
  const helperKey = { ...shown, RslHelperAccountKey: 'um77' }
  // The database on disk is for um78 while the account asks for um77, so this import finds
  // nothing. The presets file beside it must be imported all the same.
  openHelperDatabase(tools, 'um78').close()
  putJson(join(tools, 'RSL-Xtender/squads.json'), { [accountId]: { version: 1, squads: [xtenderSquad('a', [1])] } })
  const { events } = client()
  const told = events.length
  gear.syncStartupSquadGear(client(), helperKey)
  // The startup sync is not awaited here; a new event of the client shows that it has reported.
  while (events.length === told) await wait(5)
  assert.equal(gear.requests.getSquadGear(account).squads.length, 1)
  const sentence =
    'RSL Helper database unavailable. No um77_RSLHelper.db found in the default location. To link a database, open Account Settings → Gear sync.'
  assert.deepEqual([events[0]?.kind, events[0]?.accountId, events[0]?.message], ['gear-sync', accountId, sentence])

  // Neither a second startup sync nor a request without refresh may import the linked file again,
  // which an unchanged syncedAt shows.
  const { syncedAt } = gear.requests.getSquadGear(account).sources.xtender ?? {}
  gear.syncStartupSquadGear(client(), helperKey)
  await gear.requests.getSquadGearImports(account, false)
  assert.equal(gear.requests.getSquadGear(account).sources.xtender?.syncedAt, syncedAt)
})

test('a demo captures samples and starts no engine', async () => {
  const { requests } = openGear(true)
  // Earlier tests have started engine commands too, so the count is compared with this one and not
  // with zero.
  const before = game.log().filter(line => line.event === 'start').length
  const { squads } = await requests.captureSquadGear(account, 'demon-lord', 'Sample', nothing)
  const { teams } = await requests.getSquadGearArea(account, 'demon-lord')
  assert.deepEqual(
    squads[0]?.members,
    teams[0]?.heroIds.map(heroId => ({ heroId, artifactIds: [heroId * 10 + 1] })),
  )
  // validate looks up the squad before it refuses a demo, so an existing squad is needed to reach
  // that refusal.
  const selection = { ...nothing, squadId: squads[0]?.id ?? null }
  const refusal = { message: 'Gear validation requires a live Raid client.' }
  await assert.rejects(requests.validateSquadGear(account, 'demon-lord', selection), refusal)
  assert.equal(game.log().filter(line => line.event === 'start').length, before)
})

test('only an account that a client shows has squad gear', () => {
  // 0 is refused as an ID in itself, whereas 5 is refused because no client shows such an account.
  assert.throws(() => gear.squadGearAccount(0), { message: 'Invalid squad gear account ID.' })
  assert.throws(() => gear.squadGearAccount(5), { message: 'Squad gear settings require a fresh account read.' })
})
