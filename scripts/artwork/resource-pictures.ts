import { dye, icon, lit } from './light.ts'
import type { Picture } from './picture-browser.ts'
import { coin, hard, key, medal, ranked, relic, scroll, ticket, token, vessel } from './picture-families.ts'

/** Signs that are cut into coins, tickets, scrolls and tablets: eight units wide, in the middle of the grid. */
const sign = {
  swords: 'M5 4l3 3 3-3 1 1-3 3 3 3-1 1-3-3-3 3-1-1 3-3-3-3z',
  duel: 'M4 5v6l3-3zM12 5v6L9 8z',
  team: 'M4 5v6h2V5zM7 5v6h2V5zM10 5v6h2V5z',
  shield: 'M5 4h6v5l-3 3-3-3z',
  heart: 'M5 4h2l1 1 1-1h2l1 1v3l-4 4-4-4V5z',
  leaf: 'M12 4c0 5-2 7-6 7l-1 1-1-1 1-1c0-4 2-6 7-6z',
  star: 'M8 3l1 4 4 1-4 1-1 4-1-4-4-1 4-1z',
  horns: 'M4 4l2 2h4l2-2v5l-2 3H6l-2-3z',
  sun: 'M7 3h2v2H7zM7 11h2v2H7zM3 7h2v2H3zM11 7h2v2h-2zM6 6h4v4H6zM4 4h1v1H4zM11 4h1v1h-1zM4 11h1v1H4zM11 11h1v1h-1z',
  snow: 'M7 3h2v3l2-2 1 1-2 2h3v2h-3l2 2-1 1-2-2v3H7v-3l-2 2-1-1 2-2H3V7h3L4 5l1-1 2 2z',
  tree: 'M8 3l3 4h-1l2 3H9v2H7v-2H4l2-3H5z',
  anvil: 'M3 5h10v2l-3 1v2h2v2H4v-2h2V8L3 7z',
  crown: 'M4 5l2 2 2-3 2 3 2-2v6H4z',
  paw: 'M6 8h4l1 2-1 2H6l-1-2zM4 5h2v2H4zM7 4h2v2H7zM10 5h2v2h-2z',
  loop: 'M8 4a4 4 0 1 0 4 4h-2a2 2 0 1 1-2-2v2l3-3-3-3z',
}

/** The bow of a key names the place: it is drawn down to the shaft, and on from below it. */
const towerBow = ['M1 4h2v1h1V4h1v1h1V4h1v3', 'v3H1zM3 7v3h2V7z'] as const
const keys = {
  AllianceBossKey: key('M1 2l2 2h2l2-2v5', 'l-1 2-2 2-2-2-1-2zM3 6v2h2V6z', dye.ember),
  DoomTowerGoldKey: key(...towerBow, dye.gold),
  DoomTowerSilverKey: key(...towerBow, dye.silver),
  DoubleAscend_FortressKey: key('M4 4l3 3', 'l-3 3-4-4zM4 7L3 8l1 1 1-1z', dye.copper),
  CursedCity_Key: key('M4 2l3 5', 'v3H1V7zM3 7v3h2V7z', dye.void),
  FractionWarKey: key('M1 4h6v3', 'l-3 4-3-4zM3 6v3l1 1 1-1V6z', dye.rose),
  AllianceHydraKey: key('M1 2h3l3 5', 'l-3 5H1v-2h2l1-3H0V7h4L3 4H1z', dye.arcane),
  AllianceChimeraKey: key('M4 2l1 3h2v2', 'v2H5l-1 3-1-3H1V9L0 8l1-1V5h2zM3 7v2h2V7z', dye.force),
  ...difficulties('FoggyForest_Normal_MainBossKey', key('M7 3v4', 'c0 3-2 4-6 4C1 8 2 4 7 3z', dye.spirit)),
  ChampionJourney_Key: key('M1 3h2l4 4', 'l-4 4H1l3-5z', dye.vellum),
  ChampionJourney_RerunKey: key('M4 4a4 4 0 0 1 3 3', 'a4 4 0 1 1-3-5zM4 6a2 2 0 1 0 0 4 2 2 0 0 0 0-4z', dye.vellum),
}

/** The body of a vessel names what is in it; how full it is, the strength. */
const orbs = {
  ...vessels('Orb_Magic', 'M6 3h4v2l2 1 2 2v4l-2 2-2 1H6l-2-1-2-2V8l2-2 2-1z', dye.magic),
  ...vessels('Orb_Force', 'M6 3h4v3l5 7-1 2H2l-1-2 5-7z', dye.force),
  ...vessels('Orb_Spirit', 'M6 3h4v2h4v3l-3 7H5L2 8V5h4z', dye.spirit),
  ...vessels('Orb_Void', 'M6 3h4v1l5 5-5 6H6L1 9l5-5z', dye.void),
  ...vessels('Orb_Arcane', 'M6 3h4v2h2v9l-1 1H5l-1-1V5h2z', dye.arcane),
  ...vessels('Orb_Artifact', 'M6 3h4v3h4v5l-4 4H6l-4-4V6h4z', dye.iron),
  ...vessels('Orb_Accessory', 'M6 3h4v2l3 2 1 2v2l-2 3-2 1H6l-2-1-2-3V9l1-2 3-2zM7 8L6 9v2l1 1h2l1-1V9L9 8z', dye.gold),
}
function vessels(name: string, body: string, colour: string) {
  return {
    [`${name}Low`]: vessel(body, colour, 12),
    [`${name}Mid`]: vessel(body, colour, 9),
    [`${name}High`]: vessel(body, colour, 0),
  }
}

/** Stones and chunks share an outline each and differ in the cut. */
const boulder = 'M3 0h10l2 2v9l-2 2H3l-2-2V2z'
const chunk = 'M4 0l5 1 5 3 1 5-4 4H4L1 9V4z'
const materials = {
  ...ranks('Forge_Soulstone', 'M7 0L3 5l4 8zM8 0v13l4-8z'),
  ...ranks('Forge_Bloodstone', 'M8 0l5 7v3l-3 3H6l-3-3V7z'),
  ...ranks(
    'Forge_NetherSpiderEggs',
    'M6 0h4l2 2v3l-2 2H6L4 5V2zM2 7h4l1 1v4l-1 1H2l-1-1V8zM10 7h4l1 1v4l-1 1h-4l-1-1V8z',
  ),
  ...ranks('Forge_ScarabClaws', 'M3 0h2v2L4 4v4l3 3v2H5L1 9V3zM13 0h-2v2l1 2v4l-3 3v2h2l4-4V3z'),
  ...ranks('Forge_MagmaDragonCores', 'M5 0h6l4 4v5l-4 4H5L1 9V4zM8 2L5 7l1 3h4l1-3-1-1-1 1z'),
  ...ranks('Forge_FrostSpiderSpines', 'M8 0l2 13H6zM1 3l5 7v3H4zM15 3l-5 7v3h2z'),
  ...ranks('Forge_DragonBone', 'M2 2h2l1 2h6l1-2h2l1 2-1 2 1 2-1 2h-2l-1-2H5l-1 2H2L1 8l1-2-1-2z'),
  ...ranks('Forge_GriffinFeather', 'M15 0C8 0 4 3 3 8l-2 4 1 1 3-4c6 0 9-4 10-9zM11 3l1 1-6 5-1-1z'),
  ...ranks('Forge_DreadhornPlates', 'M1 0l4 3h6l4-3v6l-3 2v3l-4 2-4-2V8L1 6z'),
  ...ranks('Forge_FaeSpheres', 'M8 3a4 4 0 1 0 0 8 4 4 0 0 0 0-8zM0 0l5 3-2 4-2-1zM16 0l-5 3 2 4 2-1z'),
  ...ranks('Forge_InstinctStones', 'M4 1h8l4 5-4 6H4L0 6zM8 3L5 6l3 3 3-3z'),
  ...ranks('Forge_BolsterStones', `${boulder}M8 3L4 7v2l4-3 4 3V7z`),
  ...ranks('Forge_DefiantChunks', `${chunk}M6 4L5 5l2 2-2 2 1 1 2-2 2 2 1-1-2-2 2-2-1-1-2 2z`),
  ...ranks('Forge_RighteousChunks', `${chunk}M7 3v3H4v2h3v3h2V8h3V6H9V3z`),
  ...ranks('Forge_MonsterHunterChunks', `${chunk}M6 2L4 8h1l2-5zM9 3l-2 6h1l2-5zM12 4l-2 6h1l2-5z`),
  Forge_Magisteel: lit('M4 3h8l3 4H1z', dye.iron) + lit('M1 8h14l-1 5H2z', dye.iron),
  Forge_Corehammer: lit('M6 5l2 2-7 7 2 2 7-7 2 2z', dye.copper) + lit('M8 1l7 7-3 3-7-7z', dye.iron),
}
function ranks(name: string, shape: string) {
  return {
    [`${name}Rare`]: ranked(shape, dye.magic, 1),
    [`${name}Epic`]: ranked(shape, dye.void, 2),
    [`${name}Leg`]: ranked(shape, dye.gold, 3),
  }
}

function medals(name: string, ribbon: string) {
  return {
    [`${name}_Bronze`]: medal('M7 9h2v2H7z', dye.copper, ribbon),
    [`${name}_Silver`]: medal('M7 7h2v2H7zM7 11h2v2H7z', dye.silver, ribbon),
    [`${name}_Gold`]: medal('M5 10h2v2H5zM9 10h2v2H9zM7 7h2v2H7z', dye.gold, ribbon),
  }
}

function difficulties(normal: string, drawing: string) {
  return { [normal]: drawing, [normal.replace('Normal', 'Hard')]: hard(drawing) }
}

const soul = 'M9 0l4 6v4l-3 3H6l-3-3V6l2-1 1 2 1-1z'
const soulCoin = 'M8 0a6.5 6.5 0 1 0 0 13A6.5 6.5 0 0 0 8 0zM8 2l3 5v2l-2 2H7L5 9V6l2 1z'

const drawings: Record<string, string> = {
  energy: lit('M9 1L3 9h4l-1 6 7-8H9l2-6z', dye.gold),
  silver:
    lit('M10 1a5 5 0 0 1 2 9.6A6.5 6.5 0 0 0 6.2 2.6 5 5 0 0 1 10 1z', dye.silver) +
    lit('M6 5a5 5 0 1 0 0 10A5 5 0 0 0 6 5z', dye.silver),
  gem: lit('M4 2h8l3 4H1zM1 7h14l-7 8z', dye.rose),

  Token: token(sign.swords, dye.ember),
  Arena3x3Token: token(sign.team, dye.gold),
  LiveArenaToken: token(sign.duel, dye.magic),
  LifeToken: token(sign.heart, dye.rose),

  Arena3X3ShopCurrency: coin(sign.team, dye.gold),
  AllianceCoin: coin(sign.shield, dye.gold),
  DoubleAscend_MortalSoulCoin: ranked(soulCoin, dye.copper, 1),
  DoubleAscend_ImmortalSoulCoin: ranked(soulCoin, dye.silver, 2),
  DoubleAscend_EternalSoulCoin: ranked(soulCoin, dye.gold, 3),
  DoubleAscend_ImmortalSoulEssence: ranked(soul, dye.silver, 2),
  DoubleAscend_EternalSoulEssence: ranked(soul, dye.gold, 3),
  Academy_DivideCoin: lit('M7 0a7 7 0 0 0 0 14z', dye.silver) + lit('M9 2a7 7 0 0 1 0 14z', dye.silver),
  PlariumPoint: lit(`M4 1h8l4 7-4 7H4L0 8z${sign.star}`, dye.gold),

  ...keys,
  ...orbs,
  ...materials,
  ...medals('Medal', dye.rose),
  ...medals('LiveArenaMedal', dye.magic),

  RelicCraftMaterial_Chimera: relic(sign.paw, dye.force),
  RelicCraftMaterial_Event_Alice: relic(sign.heart, dye.rose),
  RelicCraftMaterial_Alliance: relic(sign.shield, dye.gold),
  RelicCraftMaterial_LiveArena: relic(sign.duel, dye.magic),
  RelicCraftMaterial_FactionWars: relic(sign.swords, dye.rose),
  RelicCraftMaterial_DemonInvasion: relic(sign.horns, dye.ember),
  RelicCraftMaterial_Summer: relic(sign.sun, dye.gold),
  RelicCraftMaterial_ForgePass: relic(sign.anvil, dye.iron),
  RelicCraftMaterial_Forest: relic(sign.tree, dye.spirit),
  RelicCraftMaterial_Winter: relic(sign.snow, dye.magic),
  RelicCraftMaterial_Faction: relic(sign.crown, dye.vellum),

  AutoBattleTicket: ticket(sign.swords, dye.vellum),
  PlariumTicket_Silver: ticket(sign.star, dye.silver),
  PlariumTicket_Gold: ticket(sign.crown, dye.gold),
  LiveArenaWinStreakTicket: ticket(sign.duel, dye.magic),

  Siege_Stone: lit('M1 2h6v4H1zM8 2h7v4H8zM1 7h3v4H1zM5 7h6v4H5zM12 7h3v4h-3zM1 12h8v3H1zM10 12h5v3h-5z', dye.iron),
  Siege_Mana: lit('M7 1l2 6 6 2-6 2-2 5-2-5-5-2 5-2zM12 0l1 2 2 1-2 1-1 2-1-2-2-1 2-1z', dye.magic),
  Siege_DefenseScroll: scroll(sign.shield, '#3d5a80'),
  Siege_BattleScroll: scroll(sign.swords, '#94500a'),
  Siege_RematchScroll: scroll(sign.loop, '#2f6c2a'),

  FoggyForest_Energy: lit('M14 2c0 8-3 12-9 12l-1-1 5-6-6 5C1 6 6 2 14 2z', dye.spirit),
  ...difficulties('FoggyForest_Normal_Coin', coin(sign.leaf, dye.spirit)),
  ...difficulties(
    'FoggyForest_Normal_Gold',
    lit('M5 3h6l2 4H3z', dye.gold) + lit('M1 8h6l1 5H0zM9 8h6l1 5H8z', dye.gold),
  ),
  ...difficulties(
    'FoggyForest_Normal_RollRefresh',
    lit('M2 2h12v12H2zM4 4v2h2V4zM7 7v2h2V7zM10 10v2h2v-2z', dye.spirit),
  ),
  ...difficulties(
    'FoggyForest_Normal_TreasureHuntPart',
    lit('M1 4l4-2v10l-4 2zM6 2l4 2v10l-4-2zM11 4l4-2v10l-4 2z', dye.vellum),
  ),
  ...difficulties('CursedCity_QuestPoint_Normal', lit('M3 1h10v14l-5-3-5 3zM8 4L5 7l3 3 3-3z', dye.void)),

  MythicalDust: lit('M8 7l7 7v1H1v-1zM3 4h2v2H3zM11 3h2v2h-2zM7 1h2v2H7z', dye.rose),
  Meteor: lit('M15 1l-5 8-1 4-3 2H3l-2-2v-3l2-3 4-1z', dye.ember) + lit('M4 8h3l2 2v2l-2 2H4l-2-2v-2z', dye.iron),
  ParticleSummon: lit(
    'M8 4l3 4-3 4-3-4zM7 0h2v2H7zM7 14h2v2H7zM1 7h2v2H1zM13 7h2v2h-2zM2 2h2v2H2zM12 2h2v2h-2zM2 12h2v2H2zM12 12h2v2h-2z',
    dye.void,
  ),
}

/** Drawn at three times the smallest size, so that both 16 and 24 pixels meet whole ones. */
export const resources: Picture[] = Object.entries(drawings).map(([name, drawing]) => ({
  file: `resources/${name}.png`,
  width: 48,
  height: 48,
  svg: () => icon(16, drawing),
}))
