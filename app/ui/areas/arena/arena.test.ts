/*
 * Checks the arena helpers that work without a screen: the read of the inbox, the avoid list, the
 * battle texts and the choice of quest teams. Each test calls the plain functions with small
 * made-up input, so no component is rendered and the game is not asked. The avoid list tests share
 * one full list, which none of them changes.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { SquadGearAreaView } from '../../../shared/squad-gear.ts'
import { avoidRefusal, toggleAvoided } from './avoid-list.ts'
import { battleSummary, formatCompactPower } from './battle-words.ts'
import { readArenaInboxRefills } from './inbox-refill-read.ts'
import { questTeamsIn } from './quest-teams.ts'

test('of the inbox an arena sees its own tokens, and those that are lost within a day', () => {
  const item = (ResourceTypeId: number, ExpiresUtc: string) => ({ ItemId: 1, ResourceTypeId, Tokens: 5, ExpiresUtc })
  // The first item has another resource and is dropped whatever its date. The other two lie on
  // both sides of the limit: exactly 24 hours after the reading still counts as expiring, one
  // millisecond more does not.
  const Items = [
    item(3, '2026-11-13T06:00:00Z'),
    item(6, '2026-11-14T12:00:00.000Z'),
    item(6, '2026-11-14T12:00:00.001Z'),
  ]
  const { items, expiring } = readArenaInboxRefills({ AsOfUtc: '2026-11-13T12:00:00Z', Error: null, Items }, 6)
  assert.equal(items?.length, 2)
  assert.equal(expiring, 1)

  // Without the time of the reading the items are still listed, but nothing can be said of their
  // expiry, so the count is null and not 0.
  const undated = readArenaInboxRefills({ AsOfUtc: null, Error: null, Items }, 6)
  assert.equal(undated.items?.length, 2)
  assert.equal(undated.expiring, null)
  assert.deepEqual(readArenaInboxRefills({ AsOfUtc: null, Error: 'Locked.', Items: null }, 6), {
    items: null,
    expiring: null,
    error: 'Locked.',
  })
})

/**
 * The bases 10, 20 and so on to 2560: 256 different families, which is just what the list can
 * hold.
 */
const full = Array.from({ length: 256 }, (_, index) => (index + 1) * 10)

test('an avoided champion stands for its family', () => {
  // 205 and 206 both stand for family 200, which the first case adds in sorted place and the
  // second takes out. A full list refuses 5000 but still lets 2563 take out its family 2560, the
  // last entry.
  const cases: [avoided: number[], typeId: number, after: number[]][] = [
    [[100, 300], 205, [100, 200, 300]],
    [[100, 200], 206, [100]],
    [[], 7, [7]],
    [full, 5000, full],
    [full, 2563, full.slice(0, -1)],
  ]
  for (const [avoided, typeId, after] of cases) assert.deepEqual(toggleAvoided(avoided, typeId), after, `${typeId}`)
})

test('a typed champion that cannot be avoided has its reason', () => {
  // An empty text and a minus sign fail the check for digits, while 0 and 2147483648 pass it and
  // fail the range. 2563 is allowed on a full list because it removes a family.
  const refusals: Record<string, string | null> = {
    '': 'Enter a positive champion type ID.',
    '-5': 'Enter a positive champion type ID.',
    '0': 'Champion type ID is out of range.',
    '2147483648': 'Champion type ID is out of range.',
    '5000': 'Avoid list is at the 256 champion limit.',
    '2563': null,
  }
  for (const [text, refusal] of Object.entries(refusals)) assert.equal(avoidRefusal(text, full), refusal, text)
})

test('battles are counted by what is known of them', () => {
  const rows = (...results: string[]) => results.map(result => ({ result }))
  assert.equal(
    battleSummary(rows('pending', 'unknown')),
    '0 wins · 0 losses / 0 draws · 2 pending or unknown · 2 recorded',
  )
  // A result with an unfamiliar word is in none of the groups but still in the total: 2 + 1 + 1 +
  // 1 are named, 6 are recorded.
  assert.equal(
    battleSummary(rows('win', 'win', 'loss', 'draw', 'not-executed', 'odd')),
    '2 wins · 1 losses / 1 draws · 0 pending or unknown · 1 not executed · 6 recorded',
  )
  // The unit is chosen before rounding, so 999999 stays below the millions and 999.999 becomes
  // 1,000K.
  const powers = { 999: '999', 1500: '1.5K', 1234567: '1.23M', 999999: '1,000K' }
  for (const [power, text] of Object.entries(powers)) assert.equal(formatCompactPower(Number(power)), text)
})

test('only whole teams of the arena can be chosen for quests', () => {
  const team = (id: string, heroIds: number[]) => ({ id, name: id, heroIds })
  // Only 101 passes: 102 has three champions, 7 is no allowed preset number, and x does not become
  // a number at all.
  const teams = [team('101', [1, 2, 3, 4]), team('102', [1, 2, 3]), team('7', [1, 2, 3, 4]), team('x', [1, 2, 3, 4])]
  const view = { teams, teamIssue: null, heroTypes: { 1: 10, 2: 20, 3: 30, 4: 46 } } as unknown as SquadGearAreaView
  assert.deepEqual(questTeamsIn(view), [{ id: 101, name: '101', heroIds: [1, 2, 3, 4], typeIds: [10, 20, 30, 46] }])
  // A team issue empties the choice even when teams came with it.
  assert.deepEqual(questTeamsIn({ ...view, teamIssue: 'Locked.' }), [])
})
