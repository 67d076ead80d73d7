import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import { dungeonReplayDefaults } from '../../shared/settings/dungeon-replay.ts'
import { forgeDefaults } from '../../shared/settings/forge.ts'
import { grimForestDefaults } from '../../shared/settings/grim-forest.ts'
import { CursedCityStore } from './cursed-city-store.ts'
import { DoomTowerStore } from './doom-tower-store.ts'
import { DungeonReplayStore } from './dungeon-replay-store.ts'
import { FactionWarsStore } from './faction-wars-store.ts'
import { ForgeStore } from './forge-store.ts'
import { GrimForestStore } from './grim-forest-store.ts'
import { IronTwinsStore } from './iron-twins-store.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-areas-'))
})
afterEach(() => rmSync(root, { recursive: true }))

const text = (name: string) => readFileSync(join(root, name), 'utf8')

const tower = {
  difficultyOrder: [1, 2],
  progressionEnabled: true,
  silverEnabled: true,
  silverTargets: [22600, 5],
  secretRoomsEnabled: true,
}
const { vendorGoldEnabled, vendorCoinsEnabled, ...forestWithoutVendor } = grimForestDefaults
const { preferredDifficulty, prioritizeGrimCrowns, championPickPriority, ...oldForest } = forestWithoutVendor
const { potionMix, ...oldDungeons } = dungeonReplayDefaults
const { relicSlots, ...oldForge } = forgeDefaults

const stored = [
  // Doom Tower
  [
    DoomTowerStore,
    { accountId: 7, difficultyOrder: [1, 2], dailyGoldKeyAllowance: 3 },
    { ...tower, progressionEnabled: false, silverEnabled: false, silverTargets: null, secretRoomsEnabled: false },
  ],
  [
    DoomTowerStore,
    { accountId: 7, difficultyOrder: null, progressionEnabled: true, silverEnabled: true, silverTargets: [5] },
    { ...tower, difficultyOrder: null, silverTargets: [5], secretRoomsEnabled: false },
  ],
  [
    DoomTowerStore,
    { accountId: 7, difficultyOrder: null, progressionEnabled: true, silverEnabled: true },
    'Invalid Doom Tower policy.',
  ],
  [DoomTowerStore, tower, 'Invalid Doom Tower policy.'],
  // Grim Forest
  [GrimForestStore, oldForest, grimForestDefaults],
  [GrimForestStore, { ...forestWithoutVendor, vendorGoldEnabled: true }, 'Invalid Grim Forest policy.'],
  [GrimForestStore, { accountId: 0, ...grimForestDefaults }, 'Invalid Grim Forest policy.'],
  [
    GrimForestStore,
    { accountId: 8, ...grimForestDefaults },
    'GRIM_FOREST_POLICY_IDENTITY_MISMATCH: the stored policy belongs to account 8, not 7; nothing is inherited across accounts.',
  ],
  // Iron Twins
  [IronTwinsStore, { purchaseSundayKeys: true }, { enabled: false, purchaseSundayKeys: true }],
  [
    IronTwinsStore,
    { accountId: 7, enabled: true, maxKeysPerRun: 3, purchaseSundayKeys: false },
    { enabled: true, purchaseSundayKeys: false },
  ],
  [IronTwinsStore, { maxKeysPerRun: 3, purchaseSundayKeys: true }, 'Invalid Iron Twins policy.'],
  [IronTwinsStore, { enabled: true, dailyKeyAllowance: 2.5, purchaseSundayKeys: true }, 'Invalid Iron Twins policy.'],
  // Cursed City
  [
    CursedCityStore,
    { accountId: 7, amiusEnabled: true },
    { ...cursedCityDefaults, amiusEnabled: true, prioritizeEclipseKeys: true },
  ],
  [CursedCityStore, { preferredDifficulty: 3 }, 'Invalid Cursed City policy.'],
  // Dungeons, Faction Wars, Forge
  [DungeonReplayStore, { accountId: 7, ...oldDungeons }, dungeonReplayDefaults],
  [DungeonReplayStore, dungeonReplayDefaults, 'Invalid dungeon settings for this account.'],
  [FactionWarsStore, { accountId: 8, enabled: true, crypts: [] }, 'Invalid Faction Wars policy for this account.'],
  [ForgeStore, { accountId: 7, ...oldForge }, forgeDefaults],
  [ForgeStore, { accountId: 8, ...forgeDefaults }, 'Invalid Forge settings for this account.'],
] as const

for (const [Store, file, expected] of stored)
  test(`${Store.name} reads ${JSON.stringify(file)}`, () => {
    const content = JSON.stringify(file)
    writeFileSync(join(root, '7.settings.json'), content)
    const store = new Store(root)
    if (typeof expected === 'string') assert.throws(() => store.settings(7), { message: expected })
    else assert.deepEqual(store.settings(7), expected)
    assert.equal(text('7.settings.json'), content)
  })

const hardStage = { regionId: 206, difficultyId: 2, stageNumber: 10 }
const crypt = { cryptId: 501, difficultyId: 2, stageNumber: 21, dailyKeyLimit: 1 }
const automatic = { ...crypt, difficultyId: 0, stageNumber: 0 }
const potion = { outputId: 143, ingredientReserve: 0, silverReserve: 0 }

type Save = (accountId: number, value: unknown) => object

const saves: [
  new (root: string) => { save: Save; update?: Save },
  refusal: string,
  { good: object[]; bad: unknown[] },
][] = [
  [
    DoomTowerStore,
    'Invalid Doom Tower policy.',
    {
      good: [tower, { ...tower, difficultyOrder: null, silverTargets: null }],
      bad: [
        { ...tower, difficultyOrder: [2, 2] },
        { ...tower, difficultyOrder: [1, 2, 1] },
        { ...tower, silverTargets: [] },
        { ...tower, silverTargets: [0] },
        { ...tower, silverTargets: [1, 2, 3, 4] },
        { ...tower, accountId: 7 },
      ],
    },
  ],
  [
    GrimForestStore,
    'Invalid Grim Forest policy.',
    {
      good: [grimForestDefaults],
      bad: [
        { ...grimForestDefaults, preferredDifficulty: 3 },
        { ...grimForestDefaults, mimicsEnabled: 1 },
        { ...grimForestDefaults, championPickPriority: 'last-five' },
      ],
    },
  ],
  [
    IronTwinsStore,
    'Invalid Iron Twins policy.',
    {
      good: [{ enabled: true, purchaseSundayKeys: true }],
      bad: [null, { enabled: true, more: 1 }, { enabled: 1, purchaseSundayKeys: 0 }],
    },
  ],
  [
    CursedCityStore,
    'Invalid Cursed City policy update.',
    { good: [{ deadriseEnabled: false }], bad: [{}, { preferredDifficulty: 3 }, { accountId: 7 }] },
  ],
  [
    DungeonReplayStore,
    'Invalid dungeon settings update.',
    {
      good: [{ stages: [hardStage, { regionId: 217, difficultyId: 9, stageNumber: 25 }] }, { potionMix: potion }],
      bad: [
        { stages: [{ ...hardStage, stageNumber: 11 }] },
        { stages: [{ ...hardStage, regionId: 216 }] },
        { stages: [{ regionId: 210, difficultyId: 9, stageNumber: 1 }] },
        { stages: [hardStage, { ...hardStage, stageNumber: 1 }] },
        { potionMix: { ...potion, outputId: 104 } },
        { potionMix: { ...potion, outputId: 152 } },
        { energyReserve: 100_001 },
      ],
    },
  ],
  [
    FactionWarsStore,
    'Invalid Faction Wars policy update.',
    {
      good: [{ crypts: [crypt, { ...automatic, cryptId: 516 }] }, { enabled: true }],
      bad: [
        { crypts: [{ ...crypt, cryptId: 504 }] },
        { crypts: [{ ...automatic, stageNumber: 5 }] },
        { crypts: [{ ...crypt, stageNumber: 0 }] },
        { crypts: [crypt, automatic] },
      ],
    },
  ],
  [
    ForgeStore,
    'Invalid Forge settings update.',
    {
      good: [
        { relicSlots: [4100, 4100, 4203, 4111], charmId: 8108 },
        { relicSlots: [], recipeIds: [38030, 37010] },
      ],
      bad: [
        { dailyAttempts: 11 },
        { recipeIds: [37040] },
        { recipeIds: [37010, 37010] },
        { charmId: 8004 },
        { relicSlots: [4100, 4100, 4100] },
        { relicSlots: [4100, 4100, 4100, 4104] },
      ],
    },
  ],
]

for (const [Store, refusal, { good, bad }] of saves)
  test(`${Store.name} keeps sound settings and refuses the others`, () => {
    const store = new Store(root)
    const save = (value: unknown) => (store.update ? store.update(7, value) : store.save(7, value))
    for (const value of good) assert.partialDeepStrictEqual(save(value), value)
    const kept = text('7.settings.json')
    for (const value of bad) assert.throws(() => save(value), { message: refusal }, JSON.stringify(value))
    assert.equal(text('7.settings.json'), kept)
  })

test('a record that lacks a member is no whole one', () => {
  const refusal = { message: 'Invalid Iron Twins policy.' }
  assert.throws(() => new IronTwinsStore(root).save(7, { enabled: true }), refusal)
})

test('a change of one Cursed City setting writes the whole record', () => {
  new CursedCityStore(root).update(7, { deadriseEnabled: false })
  assert.throws(() => new CursedCityStore(root).update(0, {}), { message: 'Invalid account ID.' })
  const expected = { accountId: 7, ...cursedCityDefaults, deadriseEnabled: false }
  assert.equal(text('7.settings.json'), JSON.stringify(expected))
})

test('the engine gets a Doom Tower order although the account has none', () => {
  const store = new DoomTowerStore(root)
  const saved = store.save(7, { ...tower, difficultyOrder: null })
  assert.equal(saved.difficultyOrder, null)
  assert.equal(JSON.parse(text('7.settings.json')).difficultyOrder, null)
  const copy = JSON.stringify({ ...tower, difficultyOrder: [2, 1] })
  assert.equal(text('7.policy.json'), copy)
  rmSync(join(root, '7.policy.json'))
  assert.equal(store.settings(7).difficultyOrder, null)
  assert.equal(text('7.policy.json'), copy)
  assert.ok(!existsSync(join(root, '8.policy.json')))
})
