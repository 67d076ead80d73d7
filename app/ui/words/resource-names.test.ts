import assert from 'node:assert/strict'
import { test } from 'node:test'
import { GLYPH_BY_MATERIAL, glyphLabel, glyphMaterialsOf } from './glyph-materials.ts'
import { resourceDisplayName } from './resource-display-name.ts'
import {
  isResourceShown,
  RESOURCE_ICONS,
  RESOURCE_NAME_OVERRIDES,
  RESOURCE_NAMES,
  resourceLabel,
  resourceSettingsById,
} from './resource-names.ts'

const labels: Record<string, string> = {
  '': 'Resource 42',
  Token: 'Tokens',
  Energy: 'Energy',
  SomeNewKey: 'Some New Keys',
  Arena3X3ShopCurrency: 'Tag Arena shop currency',
  Orb_MagicLow: 'Magic Orbs (low)',
  Orb_Low: 'Orb Lows',
  Medal_Bronze: 'Bronze Medals',
  Medal_Gold_Extra: 'Medal Gold Extras',
  LiveArenaMedal_Gold: 'Gold Live Arena Medals',
  Forge_SoulstoneLeg: 'Soulstones (legendary)',
  Forge_SoulstoneLEG: 'Soulstone LEGs',
  Forge_NetherSpiderEggsRare: 'Nether Spider Eggs (rare)',
  Forge_Magisteel: 'Magisteels',
  RelicCraftMaterial_Event_Alice_Rare: 'Event Alice relic materials (rare)',
  DoubleAscend_ImmortalSoulEssence: 'Immortal Soul Essence',
  FractionWarKey_BannerLords: 'Banner Lords Keys',
  FractionWarKey_CovenOfMagic: 'Argonites Keys',
  CursedCity_Key: 'Cursed City Keys',
  CursedCity_QuestPoint_Hard: 'Cursed City Quest Points (hard)',
  FoggyForest_Normal_RollRefresh: 'Foggy Forest Roll Refreshes (normal)',
  FoggyForest_Normal_Gold: 'Foggy Forest Gold (normal)',
  Siege_Mana: 'Siege Mana',
  Academy_DivideCoin: 'Academy Divide Coins',
  ChampionJourney_RerunKey: 'Champion Journey Rerun Keys',
  PlariumTicket_Silver: 'Plarium Tickets (silver)',
}

for (const [name, label] of Object.entries(labels))
  test(`the resource "${name}" reads ${label}`, () => assert.equal(resourceDisplayName(name, 42), label))

test('a resource shares its icon with its like, or has none', () => {
  const icons = [1, 3, 501, 516, 4110, 4113, 2001, 3100, 99].map(id => RESOURCE_ICONS[id])
  const relic = 'RelicCraftMaterial_Event_Alice.png'
  const crypt = 'FractionWarKey.png'
  assert.deepEqual(icons, ['energy.png', 'Token.png', crypt, crypt, relic, relic, undefined, undefined, undefined])
  assert.equal(Object.keys(RESOURCE_ICONS).length, 184)
  assert.equal(new Set(Object.values(RESOURCE_ICONS)).size, 136)
})

test('a wish wins over the name of the balance, and that over the table', () => {
  const wish = { id: 3, defaultName: 'Token', customName: 'Coins', show: false }
  const settings = resourceSettingsById([{ ...wish, customName: null }, wish])
  const label = (name: string | null, id: number) => resourceLabel(settings, name, RESOURCE_NAMES, id)
  assert.deepEqual(
    [label('Gem', 3), label('NewGem', 4), label(null, 4), label('', 4), label(null, 99)],
    ['Coins', 'New Gems', 'Gems', 'Resource 4', 'Resource 99'],
  )
  assert.deepEqual([isResourceShown(settings, 3), isResourceShown(settings, 4)], [false, true])
  assert.equal(isResourceShown(resourceSettingsById(RESOURCE_NAME_OVERRIDES), 8000), false)
})

test('54 standard Glyphs have a type and a rank', () => {
  assert.equal(GLYPH_BY_MATERIAL.size, 54)
  assert.deepEqual([7066, 7067, 7070, 7090].map(glyphLabel), ['SPD · 6★', 'Glyph 7067', 'Glyph 7070', 'Glyph 7090'])
  assert.deepEqual(
    glyphMaterialsOf('ACC').map(glyph => glyph.id),
    [7081, 7082, 7083, 7084, 7085, 7086],
  )
})
