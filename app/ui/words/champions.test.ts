import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type AuraRecord, arenaSpeedAuraPercent } from '../../shared/champions.ts'
import { aurasOfChampion, describeAura } from './champion-auras.ts'
import { championName, championNameWithTypeId, loadChampionNames } from './champion-names.ts'
import { legendaryAndMythicalChampions, rarityOfChampion } from './champion-rarity.ts'

const aura = (parts: Partial<AuraRecord>): AuraRecord => ({
  stat: 4,
  amount: 24,
  isFlat: false,
  area: null,
  element: null,
  faction: null,
  rarity: null,
  ...parts,
})

test('names are unknown until the built-in table is loaded, and never those of the family', async () => {
  assert.equal(championName(15), 'Unknown champion (Type ID 15)')
  assert.deepEqual(legendaryAndMythicalChampions(), [])
  await loadChampionNames()
  assert.equal(championName(15), 'Vergis')
  assert.equal(championName(17), 'Unknown champion (Type ID 17)')
  assert.equal(championNameWithTypeId(291), 'Sharpshooter (Type ID 291)')
  assert.equal(championName(15, { 15: 'Live' }), 'Live')
})

test('auras and grades fall back to the base of the family', () => {
  assert.deepEqual(aurasOfChampion(10), [])
  assert.equal(arenaSpeedAuraPercent(aurasOfChampion(99)), 28)
  assert.equal(rarityOfChampion(17), 4)
  assert.equal(rarityOfChampion(0), null)
  assert.equal(rarityOfChampion(17, null, { 10: 1 }), 4, 'live grades without live names do not count')
})

test('the speed lead is the best one that everybody gets in the Arena', () => {
  const others = [{ isFlat: true }, { area: 2 }, { element: 1 }].map(parts => aura({ amount: 90, ...parts }))
  assert.equal(arenaSpeedAuraPercent([aura({}), aura({ area: 3, amount: 28 }), ...others]), 28)
  assert.equal(arenaSpeedAuraPercent(others), 0)
  assert.equal(arenaSpeedAuraPercent([]), 0)
})

const auras: [Partial<AuraRecord>, string][] = [
  [{ stat: 3, amount: 33, area: 2 }, '+33% Dungeons DEF'],
  [{ stat: 5, amount: 50, isFlat: true, element: 1 }, '+50 Magic All RES'],
  [{ stat: 9, amount: 10, area: 4, element: 6 }, '+10% El 6 Area 4 Stat 9'],
  [{ rarity: 6 }, '+24% Rarity All SPD'],
]

for (const [parts, text] of auras) test(`an aura reads ${text}`, () => assert.equal(describeAura(aura(parts)), text))

test('lists named family bases of the two highest grades, by name and then by id', () => {
  const names = { 90: 'Twin', 91: 'Twin', 100: 'Alma', 120: 'Twin', 130: 'Rare' }
  const grades = { 90: 6, 91: 6, 100: 5, 110: 5, 120: 5, 130: 3 }
  assert.deepEqual(legendaryAndMythicalChampions(names, grades), [
    { id: 100, name: 'Alma', rarity: 'Legendary' },
    { id: 90, name: 'Twin', rarity: 'Mythical' },
    { id: 120, name: 'Twin', rarity: 'Legendary' },
  ])
})
