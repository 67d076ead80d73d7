import assert from 'node:assert/strict'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import type { GearSquad, SquadGearProvider } from '../../shared/squad-gear.ts'
import { readGestal } from './read-gestal.ts'
import { readXtender } from './read-xtender.ts'
import { SquadGearStore } from './squad-gear-catalog.ts'
import { openHelperDatabase, putGestalProfile, putJson, xtenderSquad } from './test-presets.ts'

let root: string
let tools: string
let store: SquadGearStore
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-gear-'))
  tools = join(root, 'tools')
  store = openStore()
})
afterEach(() => rmSync(root, { recursive: true }))

const account = { accountId: 7, helperAccountKey: 'um77' }
const catalogFile = () => join(root, 'squad-gear/squads.json')
const openStore = () => new SquadGearStore(join(root, 'squad-gear'), { roaming: tools, local: tools })
const putXtender = (...squads: unknown[]) =>
  putJson(join(tools, 'RSL-Xtender/squads.json'), { 7: { version: 1, squads }, 8: { version: 1, squads: [] } })
const idsByName = (squads: readonly GearSquad[]) => Object.fromEntries(squads.map(squad => [squad.name, squad.id]))
const withoutIds = (squads: readonly GearSquad[]) => squads.map(({ id, ...squad }) => squad)

function contentsOf(folder: string): string[][] {
  return readdirSync(folder).map(name => [name, readFileSync(join(folder, name), 'base64')])
}

test('the presets of all three tools become squads, and their folders stay as they are', async () => {
  putXtender(xtenderSquad('x1', [5], { category: 'Arena', subcategory: '' }))
  putGestalProfile(tools, 'other', 8, {})
  putGestalProfile(tools, 'mine', '7', {
    categories: [
      { id: 'inner', name: 'Magic', parentId: 'outer' },
      { id: 'outer', name: 'Keeps' },
    ],
    presets: [{ id: 'g1', name: 'Keep', categoryId: 'inner', champions: [{ heroId: 6, artifactIds: [0, 61, 62] }] }],
  })
  const helper = openHelperDatabase(tools, 'um77')
  helper.exec(`INSERT INTO TeamNameChampionPresets (ID, TeamName, ChampionID, weapon_id, chest_id)
    VALUES (1, 'Hydra', 8, 81, 0), (2, 'Spider', 9, 91, 92), (3, 'Hydra', 9, NULL, 93);
    INSERT INTO PresetMeta VALUES ('Hydra', 'Clan')`)
  const folder = join(tools, 'RslHelper/Config')
  const before = contentsOf(folder)
  assert.equal(before.length, 3, 'the rows are still in the log')

  const { catalog, issues } = await store.syncImports(account, false)
  assert.deepEqual(contentsOf(folder), before)
  helper.close()
  assert.deepEqual(issues, {})
  const imported = { area: null, category: [] }
  assert.deepEqual(withoutIds(catalog.squads), [
    {
      ...imported,
      name: 'Squad x1',
      source: 'xtender',
      sourceId: 'x1',
      category: ['Arena'],
      members: [{ heroId: 5, artifactIds: [50] }],
    },
    {
      ...imported,
      name: 'Keep',
      source: 'gestal',
      sourceId: 'g1',
      category: ['Keeps', 'Magic'],
      members: [{ heroId: 6, artifactIds: [61, 62] }],
    },
    {
      ...imported,
      name: 'Hydra',
      source: 'rsl-helper',
      sourceId: 'Hydra',
      category: ['Clan'],
      members: [
        { heroId: 8, artifactIds: [81] },
        { heroId: 9, artifactIds: [93] },
      ],
    },
    {
      ...imported,
      name: 'Spider',
      source: 'rsl-helper',
      sourceId: 'Spider',
      members: [{ heroId: 9, artifactIds: [91, 92] }],
    },
  ])
  assert.deepEqual(openStore().get(7), catalog)
  assert.equal(store.get(7).squads, catalog.squads)
  assert.throws(() => Object.assign(catalog.squads[0] as GearSquad, { name: 'Mine' }), TypeError)
})

test('a squad that is imported again keeps its id, under a new name too; others come and go', async () => {
  putXtender(xtenderSquad('a', [1]), xtenderSquad('b', [2]))
  const first = idsByName((await store.syncImports(account, false)).catalog.squads)
  const { squads } = await store.saveSnapshot(7, { area: 'demon-lord', name: 'Worn', members: [] })
  putXtender(xtenderSquad('c', [3]), xtenderSquad('b', [4], { name: 'Renamed' }))
  // Linked and in place, so it is left alone until it is asked for.
  assert.deepEqual((await store.syncImports(account, false)).catalog.squads, squads)
  const again = (await store.sync(account, 'xtender', null)).squads
  assert.deepEqual(
    again.map(squad => squad.name),
    ['Worn', 'Squad c', 'Renamed'],
  )
  assert.equal(idsByName(again).Renamed, first['Squad b'])
  assert.deepEqual(again[2]?.members, [{ heroId: 4, artifactIds: [40] }])
})

test('changes that are asked for at once all count, and meanwhile the squads known before hold', async () => {
  putXtender(xtenderSquad('a', [1]))
  const { squads } = await store.sync(account, 'xtender', null)
  const snapshots = [1, 2, 3].map(n => store.saveSnapshot(n, { area: 'demon-lord', name: `Worn ${n}`, members: [] }))
  assert.equal(store.get(7).squads, squads)
  await Promise.all(snapshots)
  assert.deepEqual(
    [1, 2, 3, 7].flatMap(id =>
      openStore()
        .get(id)
        .squads.map(squad => squad.name),
    ),
    ['Worn 1', 'Worn 2', 'Worn 3', 'Squad a'],
  )
})

test('a team of RSL Helper under a new name is not taken for another one', async () => {
  const helper = openHelperDatabase(tools, 'um77')
  const add = (id: number, name: string) =>
    helper.exec(`INSERT INTO TeamNameChampionPresets (ID, TeamName, ChampionID) VALUES (${id}, '${name}', 5)`)
  add(1, 'constructor')
  await store.sync(account, 'rsl-helper', null)
  add(2, '__proto__')
  const { squads } = await store.sync(account, 'rsl-helper', null)
  assert.equal(squads.length, 2)
  helper.exec("UPDATE TeamNameChampionPresets SET TeamName = 'New' WHERE ID = 2")
  const refusal = { message: 'Ambiguous RSL Helper team rename; sync refused.' }
  await assert.rejects(store.sync(account, 'rsl-helper', null), refusal)
  assert.deepEqual(store.get(7).squads, squads)
  const chosen = join(tools, 'RslHelper/Config/um77_RSLHelper.db')
  const names = (await store.sync(account, 'rsl-helper', chosen)).squads.map(squad => squad.name)
  assert.deepEqual(names, ['constructor', 'New'], 'the operator has chosen the file')
  await store.sync(account, 'rsl-helper', null)
  helper.close()
})

test('a database that its tool left half written is refused, never repaired', async () => {
  const helper = openHelperDatabase(tools, 'um77')
  helper.exec(
    'PRAGMA journal_mode = DELETE; PRAGMA cache_size = 1; BEGIN; INSERT INTO PresetMeta VALUES (zeroblob(1e5), 1)',
  )
  await assert.rejects(store.sync(account, 'rsl-helper', null), { message: 'attempt to write a readonly database' })
  helper.close()
})

const elsewhere = 'No file found in the default location for this account.'
for (const [name, arrange, source, message, isMissing] of [
  ['there is no file', () => {}, 'xtender', elsewhere, true],
  [
    'the file lacks the account',
    () => putJson(join(tools, 'RSL-Xtender/squads.json'), {}),
    'xtender',
    'Xtender account is absent from source.',
    false,
  ],
  [
    'two profiles name the account',
    () => ['a', 'b'].map(profile => putGestalProfile(tools, profile, 7, {})),
    'gestal',
    'Multiple default files match this account. Select a file.',
    false,
  ],
  [
    'the profile is a link that leads out of the folder',
    () => {
      putGestalProfile(root, 'mine', 7, {})
      mkdirSync(join(tools, 'Gestal/accounts'), { recursive: true })
      symlinkSync(join(root, 'Gestal/accounts/mine'), join(tools, 'Gestal/accounts/mine'))
    },
    'gestal',
    elsewhere,
    true,
  ],
  ['there is no database', () => {}, 'rsl-helper', 'No um77_RSLHelper.db found in the default location.', true],
  ...[
    'ALTER TABLE PresetMeta RENAME TO Other; CREATE VIEW PresetMeta AS SELECT * FROM Other',
    'ALTER TABLE PresetMeta ADD COLUMN Slow AS (hex(TeamName))',
  ].map(change => [
    `the database has computed rows: ${change}`,
    () => {
      const helper = openHelperDatabase(tools, 'um77')
      helper.exec(change)
      helper.close()
    },
    'rsl-helper',
    'The source database computes its rows.',
    false,
  ]),
  [
    'the database has no tables',
    () => putJson(join(tools, 'RslHelper/Config/um77_RSLHelper.db'), 'none'),
    'rsl-helper',
    'file is not a database',
    false,
  ],
] as [string, () => void, SquadGearProvider, string, boolean][])
  test(`a provider is reported when ${name}`, async () => {
    arrange()
    const { issues, missingSources } = await store.syncImports(account, true)
    assert.equal(issues[source], message)
    assert.equal(missingSources.includes(source), isMissing)
  })

test('a chosen file is linked; when it is gone, the refusal says so', async () => {
  const chosen = join(root, 'elsewhere.json')
  putJson(chosen, { 7: { version: 1, squads: [xtenderSquad('a', [1])] } })
  assert.equal((await store.sync(account, 'xtender', chosen)).sources.xtender?.path, chosen)
  rmSync(chosen)
  const message = `Saved source file is missing. ${elsewhere}`
  assert.deepEqual((await store.syncImports(account, false)).issues.xtender, message)
  assert.equal(store.get(7).squads.length, 1)
})

const member = { champ_id: 5, items: {} }
const withMembers = (...members: unknown[]) => ({ 7: { version: 1, squads: [{ id: 'a', name: 'A', members }] } })
for (const [content, message] of [
  [{ 7: { version: 2, squads: [] } }, 'Unsupported Xtender version.'],
  [withMembers(member, member), 'Duplicate squad member.'],
  [withMembers({ champ_id: 0, items: {} }), 'Invalid numeric ID.'],
  [withMembers({ champ_id: 5, items: { amulet: 1 } }), 'Unknown Xtender gear slot.'],
  [withMembers({ champ_id: 5, items: { ring: 3, boots: 3 } }), 'Duplicate artifact ID.'],
  [{ 7: { version: 1, squads: [{ id: 'a', name: ' ', members: [] }] } }, 'Invalid squad text.'],
  [{ 7: { version: 1, squads: Array(10_001).fill({}) } }, 'Invalid or oversized squad list.'],
] as const)
  test(`a file of RSL-Xtender is refused: ${message}`, () => {
    putJson(join(root, 'squads.json'), content)
    assert.throws(() => readXtender(join(root, 'squads.json'), 7), { message })
  })

const preset = (artifactIds: number[]) => ({ id: 'p', name: 'P', champions: [{ heroId: 1, artifactIds }] })
for (const [payload, message] of [
  [{ categories: [{ id: 'a', name: 'A', parentId: 'a' }] }, 'Invalid category graph.'],
  [{ presets: [{ ...preset([]), categoryId: 'none' }] }, 'Invalid category graph.'],
  [{ presets: [preset([1, 2, 3, 4, 5, 6, 7, 8, 0, 0])] }, 'Invalid or oversized squad list.'],
] as const)
  test(`a file of Gestal Desktop is refused: ${message} ${JSON.stringify(payload).length}`, () => {
    putGestalProfile(root, 'p', 7, payload)
    assert.throws(() => readGestal(join(root, 'Gestal/accounts/p/gear-presets.json')), { message })
  })

test('a preset file may begin with a byte-order mark', () => {
  const file = join(root, 'squads.json')
  writeFileSync(file, `\uFEFF${JSON.stringify({ 7: { version: 1, squads: [xtenderSquad('a', [1])] } })}`)
  assert.equal(readXtender(file, 7).length, 1)
})

test('a file beyond the bound is never read', () => {
  const file = join(root, 'squads.json')
  writeFileSync(file, '')
  truncateSync(file, 32 * 1024 * 1024 + 1)
  assert.throws(() => readXtender(file, 7), { message: 'Invalid or oversized source file.' })
})

test('a catalog that cannot be read is never replaced; a damaged account stops only itself', async () => {
  putXtender(xtenderSquad('a', [1]))
  putJson(catalogFile(), { version: 1, accounts: { 8: { squads: null } } })
  await store.sync(account, 'xtender', null)
  assert.equal(store.get(7).squads.length, 1)
  assert.throws(() => store.get(8), { message: 'Invalid or oversized squad list.' })
  assert.throws(() => store.get(0), { message: 'Invalid numeric ID.' })
  assert.deepEqual(JSON.parse(readFileSync(catalogFile(), 'utf8')).accounts[8], { squads: null })

  putJson(catalogFile(), { version: 2 })
  const message = 'Unsupported squad catalog version.'
  assert.throws(() => store.get(7), { message })
  await assert.rejects(store.sync(account, 'xtender', null), { message })
  assert.equal(readFileSync(catalogFile(), 'utf8'), '{"version":2}')
  assert.deepEqual(readdirSync(join(root, 'squad-gear')), ['squads.json'])
})
