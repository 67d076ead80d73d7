import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { projectPolicy, tagArenaDefaults } from '../../shared/settings/tag-arena.ts'
import { ClassicArenaStore } from './classic-arena-store.ts'
import { LiveArenaStore } from './live-arena-store.ts'
import { TagArenaStore } from './tag-arena-store.ts'

let root: string
let file: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-arena-'))
  file = join(root, '7.settings.json')
})
afterEach(() => rmSync(root, { recursive: true }))
const put = (value: unknown) => writeFileSync(file, JSON.stringify(value))

test('Classic Arena rules are there only once they are saved, and then name champion families', () => {
  const store = new ClassicArenaStore(root)
  assert.equal(store.settings(7), null)
  store.save(7, { ...classicArenaDefaults, avoidChampionIds: [123, 125, 7], advancedPresetIds: [101, 115] })
  assert.deepEqual(store.settings(7), {
    ...classicArenaDefaults,
    avoidChampionIds: [120, 7],
    advancedPresetIds: [101, 115],
  })
})

const { skipAfterLoss, opponentSkipHours, useExpiringInboxRefills, additionalInboxRefillsPerDay, ...firstRules } =
  classicArenaDefaults
for (const [stored, skips, hours] of [
  [{ cooldownAfterLoss: true, lossCooldownMinutes: 720 }, true, 12],
  [{ cooldownAfterLoss: true, lossCooldownMinutes: 721 }, true, 24],
  [{ cooldownAfterLoss: false, lossCooldownMinutes: 2881 }, false, 72],
  [{ cooldownAfterLoss: true, opponentSkipHours: 48 }, true, 24],
  [{ cooldownAfterLoss: true, lossCooldownMinutes: 720, skipAfterLoss: false, opponentSkipHours: 48 }, false, 48],
] as const)
  test(`Classic Arena rules of an earlier version skip for ${hours} hours: ${JSON.stringify(stored)}`, () => {
    put({ ...firstRules, ...stored })
    assert.deepEqual(new ClassicArenaStore(root).settings(7), {
      ...classicArenaDefaults,
      skipAfterLoss: skips,
      opponentSkipHours: hours,
    })
  })

for (const fault of [
  { opponentSkipHours: 36 },
  { battleLimit: 101 },
  { maxOpponentTeamPower: 2 ** 31 },
  { avoidChampionIds: [5, 5] },
  { avoidChampionIds: ['123'] },
  { advancedPresetIds: [116] },
  { cooldownAfterLoss: true },
])
  test(`Classic Arena rules are refused with ${JSON.stringify(fault)}`, () => {
    const refusal = { message: 'Invalid Classic Arena farming rules.' }
    const store = new ClassicArenaStore(root)
    assert.throws(() => store.save(7, { ...classicArenaDefaults, ...fault }), refusal)
    assert.ok(!existsSync(file))
  })

test('battles are known by their own ids, and belong to one account', () => {
  for (const [store, key, mismatch] of [
    [new ClassicArenaStore(root), 'battleId', 'Classic Arena history account mismatch.'],
    [new TagArenaStore(root), 'attemptId', 'Tag Arena history account mismatch.'],
  ] as const) {
    const history = join(root, '7.jsonl')
    const row = (id: number, result: string) => JSON.stringify({ accountId: 7, [key]: `${id}`, result })
    writeFileSync(history, [row(1, 'pending'), row(2, 'win'), row(1, 'loss')].join('\n'))
    assert.deepEqual(
      store.recentHistory(7).map(({ result }) => result),
      ['loss', 'win'],
    )
    const more = Array.from({ length: 50 }, (_, index) => row(index + 2, 'win'))
    writeFileSync(history, [row(1, 'loss'), ...more].join('\n'))
    assert.deepEqual(
      store.recentHistory(7).map(({ result }) => result),
      Array(50).fill('win'),
    )
    writeFileSync(history, '{"accountId":8}')
    assert.throws(() => store.history(7), { message: mismatch })
  }
})

test('a Tag Arena update sets the switch or all of the rules, never both', () => {
  const store = new TagArenaStore(root)
  const refusal = { message: 'Invalid Tag Arena policy.' }
  const rules = { maxOpponentTeamPower: 2_000_000, tokenReserve: 5, stopAfterLoss: true }
  assert.equal(store.settings(7).enabled, false)
  assert.deepEqual(store.update(7, { enabled: true }), { ...tagArenaDefaults, enabled: true })
  assert.deepEqual(store.update(7, rules), { ...rules, enabled: true })
  assert.throws(() => store.update(7, { ...rules, enabled: false }), refusal)
  assert.deepEqual(store.save(7, { ...rules, enabled: false }), { ...rules, enabled: false })
  assert.deepEqual(projectPolicy(store.settings(7)), { ...rules, tokenReserve: 0 })
  for (const fault of [{ advancedPresetIds: [101, 102] }, { maxGemRefillsPerReset: 9 }, { more: 1 }])
    assert.throws(() => store.update(7, { ...rules, ...fault }), refusal)
  writeFileSync(file, '{')
  assert.throws(
    () => store.update(7, { enabled: true }),
    /^Error: TAG_ARENA_POLICY_CORRUPT: the stored policy for account 7 is unreadable \(.+\); it is never reset or silently replaced\.$/,
  )
})

test('a Live Arena update changes the members that it names and stores them in their normal form', () => {
  const store = new LiveArenaStore(root)
  const [damage, ...others] = liveArenaDefaults.roles
  const roles = [...others, damage, { id: 'my-own', name: ' Mine ', championIds: [9] }]
  assert.deepEqual(store.update(7, { enabled: true }), { ...liveArenaDefaults, enabled: true })
  store.update(7, { banPriority: [123, 125, 7], roles, slotRoles: Array(5).fill('my-own') })
  const saved = JSON.parse(readFileSync(file, 'utf8'))
  assert.deepEqual(Object.keys(saved), Object.keys(liveArenaDefaults))
  assert.deepEqual(saved, {
    ...liveArenaDefaults,
    enabled: true,
    banPriority: [120, 7],
    roles: [...others, damage, { id: 'my-own', name: 'Mine', championIds: [9] }],
    slotRoles: Array(5).fill('my-own'),
  })
})

const withRoles = (...more: unknown[]) => ({ roles: [...liveArenaDefaults.roles, ...more] })
const role = { id: 'mine', name: 'Mine', championIds: [5] }
for (const [update, message] of [
  [{}, 'Invalid Live Arena policy update.'],
  [{ allowMultiRole: true }, 'Invalid Live Arena policy update.'],
  [{ enabled: 1 }, 'Invalid Live Arena policy.'],
  [{ selectedTags: [2] }, 'Invalid Live Arena selectedTags: expected unique supported HeroMarker codes.'],
  [{ roles: [role] }, 'Invalid Live Arena roles: expected 3 to 15 role entries.'],
  [withRoles({ ...role, id: 'Mine' }), 'Invalid Live Arena role entry.'],
  [withRoles({ ...role, name: ' ' }), 'Invalid Live Arena role name: expected 1 to 32 characters.'],
  [withRoles({ ...role, id: 'damage' }), 'Duplicate Live Arena role ID: damage.'],
  [withRoles({ ...role, name: ' DAMAGE ' }), 'Duplicate Live Arena role name: DAMAGE.'],
  [
    withRoles({ ...role, championIds: [0] }),
    'Invalid Live Arena roles.mine.championIds: expected up to 256 unique positive champion instance IDs.',
  ],
  [withRoles(role, { ...role, id: 'b', name: 'B' }), 'Duplicate champion instance 5 across roles.'],
  [{ roles: withRoles(role).roles.slice(1) }, 'Missing built-in Live Arena role: damage.'],
  [{ slotRoles: Array(5).fill('constructor') }, 'Invalid Live Arena slotRoles: expected five valid role IDs.'],
  [{ banPriority: [5, 5] }, 'Invalid Live Arena banPriority: expected up to 256 unique champion type IDs.'],
  [
    { leaderPriority: [0.5] },
    'Invalid Live Arena leaderPriority: expected up to 256 unique positive champion instance IDs.',
  ],
  [
    { additionalInboxRefillsPerDay: 101 },
    'Invalid Live Arena additionalInboxRefillsPerDay: expected an integer from 0 to 100.',
  ],
  [{ maxGemRefillsPerReset: 9 }, 'Invalid Live Arena maxGemRefillsPerReset: expected an integer from 0 to 8.'],
] as const)
  test(`a Live Arena update is refused: ${message}`, () => {
    assert.throws(() => new LiveArenaStore(root).update(7, update), { message })
    assert.ok(!existsSync(file))
  })

const multiRole = (allowMultiRole: unknown) => ({
  ...liveArenaDefaults,
  roles: liveArenaDefaults.roles.map((role, index) => ({ ...role, championIds: [[5, 6], [6, 7], []][index] })),
  allowMultiRole,
})
const lists = { enabled: true, pickPriority: [1], fallbackPriority: [], banPriority: [123], leaderPriority: [2] }
const fromLists = { ...liveArenaDefaults, enabled: true, banPriority: [120], useExpiringInboxRefills: false }
for (const [name, stored, policy] of [
  [
    'several roles for a champion',
    multiRole(true),
    {
      ...liveArenaDefaults,
      roles: liveArenaDefaults.roles.map((r, i) => ({ ...r, championIds: [[5, 6], [7], []][i] })),
    },
  ],
  [
    'refills',
    { ...lists, useExpiringInboxRefills: true, additionalInboxRefillsPerDay: 3, maxGemRefillsPerReset: 2 },
    { ...fromLists, useExpiringInboxRefills: true, additionalInboxRefillsPerDay: 3, maxGemRefillsPerReset: 2 },
  ],
  [
    'a limit of fights',
    { ...lists, maxFights: 10, maxGemRefillsPerReset: 2 },
    { ...fromLists, maxGemRefillsPerReset: 2 },
  ],
  ['three limits', { ...lists, maxFights: 10, maxLosses: 1, maxTokens: 1 }, fromLists],
] as const)
  test(`a Live Arena policy of the version with ${name} reads in its new form`, () => {
    put(stored)
    assert.deepEqual(new LiveArenaStore(root).read(7), policy)
    assert.deepEqual(JSON.parse(readFileSync(file, 'utf8')), stored)
  })

for (const [stored, cause] of [
  [multiRole(false), 'Duplicate champion instance 6 across roles.'],
  [multiRole(1), 'Invalid Live Arena policy.'],
  [
    { ...lists, pickPriority: [0], maxFights: 1, maxGemRefillsPerReset: 1 },
    'Invalid Live Arena pickPriority: expected up to 256 unique champion type IDs.',
  ],
  [
    { ...lists, maxFights: 1, maxLosses: 101, maxTokens: 1 },
    'Invalid Live Arena maxLosses: expected an integer from 0 to 100.',
  ],
] as const)
  test(`an unreadable Live Arena policy is neither used nor replaced: ${cause}`, () => {
    put(stored)
    const message = `LIVE_ARENA_POLICY_UNREADABLE: account 7: ${cause}`
    assert.throws(() => new LiveArenaStore(root).settings(7), { message })
    assert.throws(() => new LiveArenaStore(root).update(7, { enabled: true }), { message })
    assert.deepEqual(JSON.parse(readFileSync(file, 'utf8')), stored)
  })

test('the victories of a day are kept beside the policy', () => {
  const store = new LiveArenaStore(root)
  const wins = join(root, '7.daily-wins.json')
  assert.equal(store.dailyWins(7), null)
  store.saveDailyWins(7, { day: '2027-02-28', wins: 3 })
  assert.equal(readFileSync(wins, 'utf8'), '{"day":"2027-02-28","wins":3}')
  assert.deepEqual(store.dailyWins(7), { day: '2027-02-28', wins: 3 })
  for (const total of [
    { day: '2027-02-29', wins: 3 },
    { day: '2027-02-28', wins: -1 },
  ]) {
    writeFileSync(wins, JSON.stringify(total))
    assert.throws(() => store.dailyWins(7), { message: 'Invalid Live Arena daily wins.' })
  }
})
