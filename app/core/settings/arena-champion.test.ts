import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { AuraRecord } from '../../shared/champions.ts'
import { aurasForChampion, enrichRosterWithAuras } from './arena-champion.ts'

const aura = (amount: number): AuraRecord[] => [
  { stat: 4, amount, isFlat: false, area: null, element: null, faction: null, rarity: null },
]

test('auras come from the table of the game alone, or else from the shipped one', () => {
  const live = { 10: aura(10), 13: aura(13) }
  assert.deepEqual(
    [13, 14, 30].map(typeId => aurasForChampion(typeId, live)),
    [aura(13), aura(10), []],
  )
  assert.equal(aurasForChampion(30)[0]?.amount, 21)
})

test('a roster gains the auras of its champions', () => {
  const hero = {
    Id: 1,
    TypeId: 14,
    Grade: 6,
    Level: 60,
    Locked: false,
    InStorage: false,
    InBathhouse: false,
    Marker: 0,
  }
  const roster = { AccountId: 7, HeroCount: 1, Heroes: [hero] }
  assert.deepEqual(enrichRosterWithAuras(roster, { 10: aura(10) }), {
    ...roster,
    Heroes: [{ ...hero, Auras: aura(10) }],
  })
})
