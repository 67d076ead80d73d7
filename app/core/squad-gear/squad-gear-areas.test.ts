import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { ACTIONS, type ActionName, actionRow } from '../../shared/actions.ts'
import type { GearSquad, SquadGearCatalog } from '../../shared/squad-gear.ts'
import { scanNewFiles } from '../files/test-scanner.ts'
import { PatientRequests } from '../settings/patient-requests.ts'
import { createActionSquads } from './action-squads.ts'
import { battleArea, type FightRequest } from './battle-squads.ts'
import { captureHeroIds, gearValidationScope } from './gear-scope.ts'
import { SquadGearAreas, validateArea } from './squad-gear-areas.ts'
import type { SquadGearStore } from './squad-gear-catalog.ts'
import { putJson } from './test-presets.ts'

let root: string
let areas: SquadGearAreas
let catalog: SquadGearCatalog
let reads: number
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-areas-'))
  areas = new SquadGearAreas(root)
  catalog = { squads: [], sources: {} }
  reads = 0
})
afterEach(() => rmSync(root, { recursive: true }))

const nothing = { teamId: null, squadId: null, liveScope: 'tags' } as const
const gear = (heroId: number, ...artifactIds: number[]) => ({ heroId, artifactIds })
const team = (count: number) => Array.from({ length: count }, (_, index) => gear(index + 1, index + 100))
const squad = (id: string, members = team(5), more: Partial<GearSquad> = {}): GearSquad => ({
  id,
  name: id,
  source: 'xtender',
  sourceId: id,
  category: [],
  area: null,
  members,
  ...more,
})

function actionSquads(...squads: GearSquad[]) {
  catalog = { squads, sources: {} }
  const get = () => {
    reads++
    return catalog
  }
  return createActionSquads({ catalog: { get } as unknown as SquadGearStore, areas, selectedTags: () => [100, 300] })
}

/** Where actions fight; but each dungeon has a team of its own. */
const fights = ACTIONS.flatMap(action => actionRow(action).squad ?? []).filter(area => area !== 'dungeons-keeps')

for (const area of new Set([...fights, 'faction-wars:516', 'dungeons-keeps:217', 'hydra:701', 'chimera:815']))
  test(`${area} is an area`, () => assert.equal(validateArea(area), area))
for (const area of [
  'faction-wars:504',
  'dungeons-keeps:210',
  'dungeons-keeps',
  'hydra:716',
  'constructor',
  ['iron-twins'],
])
  test(`${JSON.stringify(area)} is none`, () =>
    assert.throws(() => validateArea(area), { message: 'Unknown squad gear area.' }))

test('an assignment stays until nothing is assigned', () => {
  const content = () => JSON.parse(readFileSync(join(root, '7.json'), 'utf8'))
  const selection = { ...nothing, teamId: '3' }
  assert.deepEqual(areas.get(7, 'demon-lord'), nothing)
  assert.deepEqual(areas.save(7, 'demon-lord', selection), selection)
  assert.deepEqual(areas.get(7, 'demon-lord'), selection)
  assert.deepEqual(content(), { version: 1, accountId: 7, areas: { 'demon-lord': selection } })
  areas.save(7, 'demon-lord', nothing)
  assert.deepEqual(content(), { version: 1, accountId: 7, areas: {} })
})

test('an assignment whose file a virus scanner holds is saved when it can be', async t => {
  scanNewFiles(t, root, 300)
  const selection = { ...nothing, teamId: '3' }
  assert.deepEqual(await new PatientRequests().save(() => areas.save(7, 'demon-lord', selection)), selection)
  assert.deepEqual(areas.get(7, 'demon-lord'), selection)
})

const invalidSelection = 'Invalid team and squad gear selection.'
const invalidIdentifier = 'Invalid team or squad identifier.'
for (const [selection, message] of [
  [{ ...nothing, more: 1 }, invalidSelection],
  [{ ...nothing, liveScope: 'preset' }, invalidSelection],
  [{ teamId: null, liveScope: 'tags', more: null }, invalidIdentifier],
  [{ ...nothing, teamId: ' ' }, invalidIdentifier],
  [{ ...nothing, squadId: 'a\n' }, invalidIdentifier],
] as const)
  test(`the assignment ${JSON.stringify(selection)} is refused`, () =>
    assert.throws(() => areas.save(7, 'demon-lord', selection), { message }))

test('a file that cannot be read is not replaced, but the one team of all dungeons is forgotten', () => {
  const stored = { version: 1, accountId: 7, areas: { 'dungeons-keeps': 1, 'iron-twins': nothing } }
  putJson(join(root, '7.json'), stored)
  assert.deepEqual(areas.read(7), { 'iron-twins': nothing })
  putJson(join(root, '7.json'), { ...stored, accountId: 8 })
  const refusal = { message: 'Stored squad gear settings are invalid.' }
  assert.throws(() => areas.save(7, 'iron-twins', nothing), refusal)
  assert.equal(JSON.parse(readFileSync(join(root, '7.json'), 'utf8')).accountId, 8)
})

for (const [request, area] of [
  [{ action: 'doom-tower-silver' }, 'doom-tower'],
  [{ action: 'live-arena-match', liveArenaAction: { step: 'claim' } }, null],
  [{ action: 'live-arena-match', targetKey: 'find-opponent:5' }, 'live-arena'],
  [{ action: 'demon-lord-daily', targetKey: 'demon-lord:chests' }, null],
  [{ action: 'weekly-clan-boss', weeklyClanBoss: { kind: 2, presetId: 3 } }, 'hydra:703'],
  [{ action: 'weekly-clan-boss', weeklyClanBoss: { kind: 3, presetId: 3, recover: true } }, null],
  [{ action: 'gem-mine' }, null],
  [{ action: 'constructor' as ActionName }, null],
] as [FightRequest, string | null][])
  test(`${JSON.stringify(request)} fights in ${area}`, () => assert.equal(battleArea(request), area))

test('every region of an area takes its own team and gear to its fights', () => {
  const { getBattleSquads } = actionSquads(
    squad('five'),
    squad('six', team(6)),
    squad('own', team(1), { source: 'native', area: 'dungeons-keeps' }),
  )
  const save = (area: string, teamId: string | null, squadId: string | null) =>
    areas.save(7, area, { ...nothing, teamId, squadId })
  save('dungeons-keeps:206', '1501', 'own')
  save('dungeons-keeps:216', '1501', 'five')
  save('dungeons-keeps:217', '1301', null)
  save('dungeons-keeps:207', null, 'six')
  save('hydra:701', null, 'six')
  save('hydra:702', '1', null)
  save('chimera:801', null, 'six')
  assert.deepEqual(getBattleSquads(7, { action: 'dungeon-replay' }), [
    { regionId: 206, presetId: 1501, members: team(1), unavailable: false },
    { regionId: 216, presetId: 0, members: [], unavailable: true },
    { regionId: 217, presetId: 1301, members: [], unavailable: false },
    { regionId: 207, presetId: 0, members: [], unavailable: true },
  ])
  assert.equal(reads, 1)
  const weekly = (kind: number, presetId: number) =>
    getBattleSquads(7, { action: 'weekly-clan-boss', weeklyClanBoss: { kind, presetId } })
  assert.deepEqual(weekly(2, 1), [{ regionId: 0, presetId: 0, members: team(6), unavailable: false }])
  assert.deepEqual(weekly(2, 2), null)
  assert.deepEqual(weekly(3, 1), [{ regionId: 0, presetId: 0, members: [], unavailable: true }])
  assert.equal(getBattleSquads(7, { action: 'iron-twins' }), null)
})

const partial = [gear(1, 11), gear(2)]
const missing = 'SQUAD_GEAR_MISSING: The assigned squad is unavailable. Choose a replacement in the Team tab.'
const unreadable = (cause: string) => `SQUAD_GEAR_SETTINGS_UNREADABLE: ${cause}`
for (const [action, area, selection, members, block, squadOfAction] of [
  ['iron-twins', 'iron-twins', { teamId: '1101', squadId: 'a' }, team(5), null, { presetId: 1101, members: team(5) }],
  [
    'iron-twins',
    'iron-twins',
    { squadId: 'a' },
    team(6),
    unreadable('The assigned Iron Twins squad needs one to five champions.'),
  ],
  ['iron-twins', 'iron-twins', { teamId: '101' }, [], unreadable('The assigned Iron Twins preset is invalid.')],
  ['iron-twins', 'iron-twins', {}, [], null, null],
  [
    'classic-arena-farm',
    'classic-arena',
    { teamId: '115', squadId: 'a' },
    partial,
    null,
    { members: [gear(1, 11)], liveScope: 'active', presetId: 115, liveTags: [] },
  ],
  ['classic-arena-farm', 'classic-arena', { squadId: 'gone' }, partial, missing],
  [
    'tag-arena-farm',
    'tag-team-arena',
    { teamId: '103,101,102' },
    [],
    null,
    { members: [], liveScope: 'active', presetId: 0, liveTags: [], tagPresetIds: [103, 101, 102] },
  ],
  [
    'tag-arena-farm',
    'tag-team-arena',
    { teamId: '103,101,103' },
    [],
    unreadable('Choose three distinct Tag Arena presets in the Team tab.'),
  ],
  [
    'live-arena-match',
    'live-arena',
    { squadId: 'a' },
    partial,
    null,
    { members: [gear(1, 11)], liveScope: 'tags', presetId: 0, liveTags: [100, 300] },
  ],
  [
    'live-arena-match',
    'live-arena',
    { squadId: 'a', teamId: '102', liveScope: 'preset' },
    partial,
    null,
    { members: [gear(1, 11)], liveScope: 'preset', presetId: 102, liveTags: [] },
  ],
  ['live-arena-match', 'live-arena', { squadId: 'a' }, [gear(1)], null, null],
  ['demon-lord-fight', 'demon-lord', { squadId: 'gone' }, [], null],
] as const)
  test(`${action} with ${JSON.stringify(selection)}: ${block ?? 'nothing is in the way'}`, () => {
    const squads = actionSquads(
      squad(
        'a',
        [...members].map(one => gear(one.heroId, ...one.artifactIds)),
      ),
    )
    areas.save(7, area, { ...nothing, ...selection })
    assert.equal(squads.squadGearBlock(7, { action, targetKey: 'find-opponent:1' }), block)
    if (squadOfAction === undefined) return
    const taken = area === 'iron-twins' ? squads.getIronTwinsSquad(7) : squads.getArenaSquad(7, area as 'live-arena')
    assert.deepEqual(taken, squadOfAction)
  })

test('one look at an account asks each file once', t => {
  const squads = actionSquads(squad('a'))
  for (const area of ['iron-twins', 'classic-arena', 'demon-lord']) areas.save(7, area, { ...nothing, squadId: 'a' })
  const read = t.mock.method(areas, 'read')
  const blockOf = squads.squadGearBlocks(7)
  const blocks = (['iron-twins', 'classic-arena-farm', 'demon-lord-fight'] as const).map(action => blockOf({ action }))
  assert.deepEqual(blocks, [null, null, null])
  assert.deepEqual([read.mock.callCount(), reads], [1, 1])
})

const observation = {
  teams: [{ id: '1', name: 'One', heroIds: [1, 9] }],
  currentHeroIds: [2],
  liveTagHeroIds: [1, 3],
  heroTypes: {},
  teamIssue: null,
}
for (const [area, selection, members, issues] of [
  [
    'demon-lord',
    { teamId: '1' },
    [1, 2],
    ['Champion 9 needs a gear assignment for the selected Raid team.', 'Champion 2 is outside the selected Raid team.'],
  ],
  ['demon-lord', { teamId: '2' }, [1, 2], ['The selected Raid team is unavailable.']],
  ['classic-arena', { teamId: '1' }, [1], []],
  ['classic-arena', {}, [], ['The selected Raid team has no champions covered by this squad.']],
  ['live-arena', {}, [1], []],
] as const)
  test(`the gear for ${area} with ${JSON.stringify(selection)} is checked for ${members}`, () => {
    const scope = gearValidationScope({ ...nothing, ...selection }, observation, area, squad('a', partial))
    assert.deepEqual([scope.members.map(one => one.heroId), scope.issues], [members, issues])
  })

test('the gear of the team, of the tags or of what the game fields now is captured, never of nobody', () => {
  const heroes = (selection: object, area: string, squadHeroIds: number[] | null = null) =>
    captureHeroIds({ ...nothing, ...selection }, observation, area, squadHeroIds)
  assert.deepEqual(heroes({ teamId: '1' }, 'demon-lord'), [1, 9])
  assert.deepEqual(heroes({}, 'demon-lord'), [2])
  assert.deepEqual(heroes({}, 'live-arena'), [1, 3])
  assert.deepEqual(heroes({ liveScope: 'preset' }, 'live-arena', [5]), [5])
  const refusal = { message: 'No eligible champions are confirmed for this team or tag selection.' }
  assert.throws(() => heroes({ teamId: '2' }, 'demon-lord'), refusal)
  assert.throws(() => heroes({ liveScope: 'preset' }, 'live-arena', []), refusal)
})
