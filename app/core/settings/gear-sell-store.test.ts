import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { gearSellDefaults } from '../../shared/settings/gear-sell.ts'
import { GearSellStore } from './gear-sell-store.ts'
import { validateRslXtenderSellSetup } from './sell-setup.ts'

const rule = { rarities: [1, 2], max_rank: 5 }
const setupWith = (rules: unknown[]) => ({
  app: 'RSL-Xtender',
  kind: 'sell-setup',
  version: 3,
  exported_at: '2026-12-31',
  sets: { 12: { 3: { rules } } },
})

let folder: string
let root: string
let source: string
let store: GearSellStore

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corva-gear-sell-'))
  root = join(folder, 'gear-sell')
  source = join(folder, 'my rules.json')
  writeFileSync(source, `\uFEFF${JSON.stringify(setupWith([rule, rule]))}`)
  store = new GearSellStore(root)
})
afterEach(() => rmSync(folder, { recursive: true }))

test('selling is switched on by hand, and only while a sell setup is there', () => {
  const refusal = { message: 'Load a valid RSL-Xtender sell file before enabling post-fight gear selling.' }
  assert.deepEqual(store.settings(7), gearSellDefaults)
  assert.throws(() => store.saveEnabled(7, { enabled: true }), refusal)
  const imported = store.importFile(7, source, 0)
  assert.deepEqual(imported, {
    enabled: false,
    fileName: 'my rules.json',
    sourcePath: source,
    version: 3,
    exportedAt: '2026-12-31',
    setsCount: 1,
    factionsCount: 0,
    ruleCount: 2,
    loadedAt: '1970-01-01T00:00:00.000Z',
    hasValidFile: true,
  })
  assert.deepEqual(store.settings(7), imported)
  assert.equal(readFileSync(join(root, '7.sell-setup.json'), 'utf8'), JSON.stringify(setupWith([rule, rule])))
  store.saveEnabled(7, { enabled: true })
  assert.equal(store.reloadFile(7).enabled, true)
  assert.equal(store.isEnabledWithValidFile(7), true)
  rmSync(join(root, '7.sell-setup.json'))
  assert.deepEqual(store.settings(7), gearSellDefaults)
  assert.throws(() => store.reloadFile(7), { message: 'No source sell file path is saved for this account.' })
})

test('a file that is refused leaves the earlier import as it was', () => {
  const imported = store.importFile(7, source)
  const files = () => readdirSync(root).map(name => readFileSync(join(root, name), 'utf8'))
  const before = files()
  writeFileSync(source, '{"app":"RSL-Xtender"}')
  assert.throws(() => store.reloadFile(7), /expected kind: "sell-setup"/)
  writeFileSync(source, ' '.repeat(4 * 1024 * 1024 + 1))
  assert.throws(() => store.reloadFile(7), /^Error: Selected sell file size is outside the supported limit/)
  assert.throws(() => store.importFile(7, folder), { message: 'Selected path is not a file.' })
  assert.deepEqual(files(), before)
  assert.deepEqual(store.settings(7), imported)
  assert.deepEqual(store.clearFile(7), gearSellDefaults)
  assert.deepEqual(readdirSync(root), ['7.json'])
})

test('the last fifty decisions are kept, whatever becomes of the file', () => {
  const decisions = Array.from({ length: 49 }, (_, id) => ({ id, location: 'inbox' as const, sold: true }))
  store.appendHistory(7, decisions, 'first run')
  const rows = store.appendHistory(7, [{ id: 100 }, { id: 101 }, { id: 102 }], 'second run')
  assert.deepEqual(store.history(7), JSON.parse(JSON.stringify(rows)))
  assert.deepEqual([rows.length, rows[0]?.id, rows.at(-1)?.id], [50, 2, 102])
  const { location, secondaries, sold, reason, at } = store.history(7).at(-1) ?? assert.fail()
  assert.deepEqual([location, secondaries, sold, reason, at], ['storage', [], false, '', 'second run'])
  writeFileSync(join(root, '7.history.json'), '{')
  assert.deepEqual(store.history(7), [])
})

const withRule = (members: object) => setupWith([{ ...rule, ...members }])
const stat = { kind: 1, absolute: true }
const group = { mode: 'has', members: [stat], min_count: 1 }
for (const [content, refusal] of [
  [' ', 'Sell file is empty.'],
  ['{', /^Error: Sell file is not valid JSON: ./],
  ['[]', 'Sell file root must be a JSON object.'],
  [{ ...setupWith([]), version: 4 }, 'Unsupported RSL-Xtender sell-setup version (expected 3).'],
  [{ ...setupWith([]), exported_at: 5 }, 'exported_at must be a string.'],
  [{ ...setupWith([]), sets: undefined }, "Sell file contains neither 'sets' nor 'factions'."],
  [{ ...setupWith([]), factions: [] }, "'factions' must be a JSON object."],
  [{ ...setupWith([]), sets: { '01': {} } }, "Invalid sets key '01'."],
  [{ ...setupWith([]), sets: { 1: { 10: {} } } }, "Invalid slot key '10' in sets[1]."],
  [{ ...setupWith([]), sets: { 1: { 9: {} } } }, "sets[1][9] must contain a 'rules' array."],
  [withRule({ comment: 'x' }), "Unsupported rule property 'comment' in sets[12][3]."],
  [withRule({ enabled: null }), "Rule 'enabled' must be boolean in sets[12][3]."],
  [withRule({ rarities: [7] }), 'Invalid rarity value in sets[12][3].'],
  [withRule({ max_rank: 7 }), "Rule missing valid 'max_rank' (0..6) in sets[12][3]."],
  [withRule({ min_rank: 0 }), "Rule has invalid 'min_rank' in sets[12][3]."],
  [withRule({ min_level: 17 }), "Rule has invalid 'min_level' in sets[12][3]."],
  [
    withRule({ level_op: 'le' }),
    "Rule 'level_op' requires 'le', 'eq', or 'ge' and a valid 'max_level' in sets[12][3].",
  ],
  [withRule({ primary: [{ ...stat, kind: 19 }] }), 'Invalid stat entry in sets[12][3].primary.'],
  [withRule({ sub_groups: [{ ...group, mode: 'or' }] }), "Unsupported sub-group mode 'or' in sets[12][3].sub_groups."],
  [withRule({ sub_groups: [{ ...group, members: [5] }] }), 'Invalid stat entry in sets[12][3].sub_groups.members.'],
  [
    withRule({ sub_groups: [{ ...group, min_count: 0 }] }),
    'Sub-group missing valid min_count (>= 1) in sets[12][3].sub_groups.',
  ],
] as const)
  test(`a sell setup is refused with: ${refusal}`, () => {
    const text = typeof content === 'string' ? content : JSON.stringify(content)
    assert.throws(() => validateRslXtenderSellSetup(text), typeof refusal === 'string' ? { message: refusal } : refusal)
  })

test('a sell setup may use all that the tool offers', () => {
  const full = withRule({
    note: 'x',
    min_rank: null,
    max_level: 16,
    level_op: 'ge',
    primary: [stat],
    sub_groups: [group],
  })
  const factions = { 2: {}, 3: { 9: { rules: [rule], more: 1 } } }
  const { factionsCount, ruleCount } = validateRslXtenderSellSetup(JSON.stringify({ ...full, factions, more: 1 }))
  assert.deepEqual([factionsCount, ruleCount], [2, 2])
})
