import assert from 'node:assert/strict'
import { test } from 'node:test'
import { quest } from '../../../shared/quests/test-quests.ts'
import { resource } from '../../../shared/resources.ts'
import { cursedCityDefaults } from '../../../shared/settings/cursed-city.ts'
import {
  type DungeonStage,
  dungeonReplayDefaults,
  NORMAL,
  type PotionMix,
} from '../../../shared/settings/dungeon-replay.ts'
import { type ForgePolicy, forgeDefaults } from '../../../shared/settings/forge.ts'
import { tagArenaDefaults } from '../../../shared/settings/tag-arena.ts'
import type { QuestObjective, QuestRow } from '../../../shared/snapshot/quests.ts'
import { type Changes, view } from '../../observation/snapshot-rules/cases.ts'
import { testRun } from '../../runs/test-runs.ts'
import { evaluateRoutine } from '../objective-selection.ts'
import type { RoutineRow } from '../routine-tasks.ts'
import { factsOf } from '../test-facts.ts'
import { evaluateCursedCityTask } from './cursed-city.ts'
import { evaluateDungeonReplayTask } from './dungeons-keeps.ts'
import { evaluateFactionWarsTask } from './faction-wars.ts'
import { evaluateForgeTask, forgeQuestBlockers } from './forge.ts'

type Told = NonNullable<Parameters<typeof factsOf>[0]>

/** What the row says, after its state and what it waits for. */
function tell(row: RoutineRow | null): string {
  const { waitingForResources, waitingForActivity, waitingForOperator } = row ?? {}
  const waits = [waitingForResources && 'resources', waitingForActivity && 'activity', waitingForOperator].filter(
    Boolean,
  )
  return `${row?.state}${waits.length > 0 ? ` (${waits.join(', ')})` : ''}: ${row?.progress ?? row?.cause}`
}

const screen = (...names: string[]): Changes => ({ Views: names.map(name => view(name)) })
const records = (parts: object) => ({ records: { ...factsOf().records, ...parts } })

const advanced = (prototype: number, objective: Partial<QuestObjective>, parts: Partial<QuestRow> = {}) =>
  quest(prototype, [{ CountCollected: 0, CountRequired: 1, ...objective }], {
    QuestId: prototype,
    TimeOpenedUtc: '2026-11-13T00:00:00Z',
    TimeDeadlineUtc: '2026-11-14T00:00:00Z',
    ...parts,
  })

const quests = (...rows: QuestRow[]): Changes => ({
  Quests: { TotalCount: rows.length, Quests: rows },
  QuestsError: null,
})

const cityKeys = (keys: number | null) => ({ balances: { [resource.cursedCityKey]: keys } })

const city: [what: string, told: Told, says: string][] = [
  ['keys', cityKeys(2), 'ready: Check the Cursed City frontier for an eligible first clear'],
  [
    'keys before the Arena board',
    { ...cityKeys(2), sample: screen('ArenaDialogContext') },
    'ready: Check the Cursed City frontier for an eligible first clear',
  ],
  [
    'keys elsewhere',
    { ...cityKeys(2), sample: screen('DoomTowerMapContext') },
    'refused (activity): Cursed City entry waits for Bastion',
  ],
  ['no keys', cityKeys(0), 'refused (resources): No Cursed City keys are available'],
  ['unread keys', cityKeys(null), 'refused: Cursed City keys are unreadable'],
  [
    'work that takes no key',
    { ...cityKeys(0), cursedCityReady: true },
    'ready: Check for an eligible Cursed City quest reward or Amius encounter',
  ],
  [
    'a clear without its credit',
    { ...cityKeys(0), ...records({ cursedCityCredit: true }) },
    'ready: Read back the previous Cursed City clear',
  ],
  [
    'its result on the screen',
    { ...cityKeys(0), sample: screen('BattleFinishCursedCityDialogContext') },
    'ready: Reconcile the Cursed City foreground',
  ],
]

for (const [what, told, says] of city)
  test(`the Cursed City with ${what}`, () => {
    const policies = { cursedCity: { ...cursedCityDefaults, enabled: true } }
    assert.equal(tell(evaluateCursedCityTask(factsOf({ policies, ...told }))), says)
  })

const samurai = { cryptId: 515, difficultyId: 0, stageNumber: 0, dailyKeyLimit: 6 } as const
const barbarians = { ...samurai, cryptId: 502 } as const
const series = (count: number, parts: Partial<QuestRow> = {}) =>
  quests(advanced(5_362_004, { ResourceTypeId: 6, CountRequired: 5, CountCollected: count }, parts))
const tagArena = { ...tagArenaDefaults, enabled: true }

const five = 'refused (activity): Finish five Tag Team Arena series for bonus Crypt keys'
const open = 'ready: Check configured open Crypts for a cleared stage and available keys'
const closed = 'refused (activity): Faction Wars waits for a configured open Crypt, keys and idle Bastion'
const noTokens = { 'Account.TagTokens': 0, 'Account.ArenaInbox': { AsOfUtc: null, Error: null, Items: [] } }
const futile = testRun({ action: 'tag-arena-farm', status: 'succeeded' })

const wars: [what: string, told: Told, says: string][] = [
  ['keys of an open crypt', {}, open],
  ['a crypt that is closed', { policies: { factionWars: { enabled: true, crypts: [barbarians] } } }, closed],
  ['the crypts of yesterday', { sample: { 'Account.FactionWars.DayUtc': '2026-11-12' } }, closed],
  ['no keys', { balances: { 515: 0 } }, closed],
  [
    'no rules',
    { policies: { factionWars: { enabled: true, crypts: [] } } },
    'refused (activity, setup): Configure a cleared Crypt stage in Faction Wars settings',
  ],
  ['a battle to read back', { ...records({ cryptFinish: true }) }, 'ready: Read back the previous Crypt battle'],
  ['series to play before', { sample: series(3), policies: { tagArena } }, five],
  ['series for which there is no token', { sample: { ...series(3), ...noTokens }, policies: { tagArena } }, open],
  [
    'series against opponents whom the rules leave out',
    {
      sample: series(3),
      policies: { tagArena },
      runs: { all: [], session: [], client: [futile] },
      tried: ['tag-arena-farm'],
    },
    open,
  ],
  [
    'series of an account whose operations can’t be read',
    { sample: series(3), policies: { tagArena }, holdKeys: new Set(['*']) },
    open,
  ],
  ['a reward that the operator claims', { sample: series(5), policies: { tagArena } }, open],
  [
    'a reward to be claimed',
    { sample: series(5), policies: { tagArena, claimsAdvancedQuests: true } },
    'refused (activity): Waiting for the Tag Team Arena Advanced Quest bonus to be claimed',
  ],
  ['its reward given', { sample: series(5, { StateId: 30, PrizeGiven: true }), policies: { tagArena } }, open],
  [
    'unread quests',
    { sample: { Quests: null, QuestsError: 'unread' }, policies: { tagArena } },
    'refused (activity): Waiting for the Tag Team Arena Advanced Quest read',
  ],
]

for (const [what, { policies, ...told }, says] of wars)
  test(`Faction Wars with ${what}`, () => {
    const factionWars = { enabled: true, crypts: [samurai] }
    assert.equal(tell(evaluateFactionWarsTask(factsOf({ ...told, policies: { factionWars, ...policies } }))), says)
  })

test('series that bring keys for the crypts are played first, whatever the Run order says', () => {
  const order = factsOf().policies.runOrder.order.toReversed()
  const select = (count: number) =>
    evaluateRoutine(
      factsOf({
        sample: series(count),
        balances: { [resource.fortressKey]: 6 },
        policies: {
          runOrder: { order, enabled: {} },
          ironTwins: { enabled: true, purchaseSundayKeys: false },
          factionWars: { enabled: true, crypts: [samurai] },
          tagArena,
        },
      }),
    ).selection.action
  assert.deepEqual([select(4), select(5)], ['tag-arena-farm', 'faction-wars-daily'])
})

const stages: DungeonStage[] = [{ regionId: 206, difficultyId: NORMAL, stageNumber: 20 }]
const energy = (amount: number): Changes => ({ 'Account.Energy': amount })
const potionMix: PotionMix = { outputId: 112, ingredientReserve: 5, silverReserve: 1000 }
const potion = advanced(5_366_001, { Class: 'QuestCompletionByAction', Code: 22 })
const mixing = (ingredients: number, Silver: number) => ({
  balances: { 111: ingredients },
  sample: { ...quests(potion), 'Account.Silver': Silver },
  policies: { dungeons: { ...dungeonReplayDefaults, enabled: true, potionMix } },
})
const deadline = Date.parse(potion.TimeDeadlineUtc as string)
const noPotion =
  'refused (resources, activity): Potion mixing waits for stock above the saved reserves and idle Bastion'

/** The last battle, as far as the game has shown it. */
const fought = (isShown?: boolean): Told => {
  const output = 'dungeon-replay: status=settled region=206 stage=20 energy=16'
  const run = testRun({ action: 'dungeon-replay', status: 'succeeded', output, ...(isShown && { isShown }) })
  return { runs: { all: [run], session: [run], client: [run] } }
}

const dungeons: [what: string, told: Told, says: string][] = [
  ['energy above the reserve', { sample: energy(41) }, 'ready: Check configured cleared dungeons and available energy'],
  [
    'energy that the last battle may have taken',
    { sample: energy(41), ...fought() },
    'refused (resources, activity): Dungeon replay waits for available energy and idle Bastion',
  ],
  [
    'energy that it has left',
    { sample: energy(41), ...fought(true) },
    'ready: Check configured cleared dungeons and available energy',
  ],
  [
    'nothing above the reserve',
    { sample: energy(40) },
    'refused (resources, activity): Dungeon replay waits for available energy and idle Bastion',
  ],
  [
    'energy elsewhere',
    { sample: { ...energy(41), ...screen('DoomTowerMapContext') } },
    'refused (activity): Dungeon replay waits for available energy and idle Bastion',
  ],
  [
    'nothing configured',
    { policies: { dungeons: { ...dungeonReplayDefaults, enabled: true } } },
    'refused (activity, setup): Configure a dungeon stage and energy limit or an affinity potion recipe',
  ],
  ['a potion to mix', mixing(15, 21_000), 'ready: Check the saved affinity potion recipe'],
  ['too little silver for it', mixing(15, 20_999), noPotion],
  ['too few ingredients for it', mixing(14, 21_000), noPotion],
  [
    'a potion that was being mixed',
    { ...mixing(0, 0), ...records({ potion: { id: potion.QuestId, deadline } }) },
    'ready: Reconcile the previous potion mix',
  ],
  [
    'a battle to read back',
    { sample: energy(0), ...records({ dungeonFinish: true }) },
    'ready: Read back the previous dungeon battle',
  ],
]

for (const [what, told, says] of dungeons)
  test(`dungeons with ${what}`, () => {
    const policies = { dungeons: { ...dungeonReplayDefaults, enabled: true, energyReserve: 40, stages } }
    assert.equal(tell(evaluateDungeonReplayTask(factsOf({ policies, ...told }))), says)
  })

const craft = { Class: 'QuestCompletionByForge' }
const artifact = advanced(5_367_005, craft)
const relic = advanced(5_367_006, { Class: 'QuestCompletionByAction', Code: 46 })
const relicSlots = [4100, 4100, 4101, 4102]
const activity = (parts: object) => records({ forge: { used: 0, pending: false, creditHolds: [], ...parts } })

/** What only the operator can do about it */
const isApproval = (says: string) => /^(?:Approve|Set) /.test(says)

const crafts: [what: string, rows: QuestRow[], policy: Partial<ForgePolicy>, told: Told, says: string][] = [
  ['an artifact', [artifact], {}, {}, 'ready: Check approved recipes for the current Forge quest'],
  ['an artifact in another set', [advanced(5_367_001, craft)], {}, {}, 'Approve a Perception recipe'],
  ['a charm', [advanced(5_367_004, craft)], {}, {}, 'Approve a Forge Charm'],
  ['something else', [advanced(5_367_005, { Class: 'Another' })], {}, {}, 'Forge quest condition is unavailable'],
  ['a limit of none', [artifact], { dailyAttempts: 0 }, {}, 'Set a Forge daily attempt limit'],
  ['a spent limit', [artifact], {}, activity({ used: 1 }), 'The saved Forge attempt budget is exhausted'],
  [
    'a craft without its credit',
    [artifact],
    {},
    activity({ creditHolds: [artifact.QuestId] }),
    'Waiting for Raid to confirm Forge quest credit',
  ],
  ['a craft to read back', [], {}, activity({ pending: true }), 'ready: Reconcile the previous Forge craft'],
  ['the quest twice', [artifact, { ...artifact, QuestId: 1 }], {}, {}, 'Waiting for an open Forge quest'],
  ['a relic without a mix', [relic], {}, {}, 'Approve a four-slot Relic mix'],
  [
    'a relic',
    [relic],
    { relicSlots, materialReserve: 5 },
    { balances: { 4100: 55, 4101: 30, 4102: 30 } },
    'ready: Check approved recipes for the current Forge quest',
  ],
  [
    'a relic that lacks one material',
    [relic],
    { relicSlots, materialReserve: 5 },
    { balances: { 4100: 54, 4101: 30, 4102: 30 } },
    'Relic crafting waits for materials above the saved reserve',
  ],
]

for (const [what, rows, parts, told, says] of crafts)
  test(`the Forge with ${what}`, () => {
    const policies = { forge: { ...forgeDefaults, enabled: true, recipeIds: [37010 as const], ...parts } }
    const facts = factsOf({ sample: quests(...rows), policies, ...told })
    assert.equal(
      tell(evaluateForgeTask(facts)),
      says.startsWith('ready') ? says : `refused (activity${isApproval(says) ? ', setup' : ''}): ${says}`,
    )
    const blocked = rows.length === 1 && !says.startsWith('ready') ? { [`${rows[0]?.QuestId}`]: says } : {}
    assert.deepEqual(forgeQuestBlockers(facts), blocked)
  })

test('a Forge in which nothing was approved says so wherever the account is, with or without a quest', () => {
  const forge = { ...forgeDefaults, enabled: true }
  const tellAt = (sample: Changes) => tell(evaluateForgeTask(factsOf({ sample, policies: { forge } })))
  const elsewhere = screen('DoomTowerMapContext')
  assert.equal(
    tellAt({ ...quests(), ...elsewhere }),
    'refused (activity, setup): Approve recipes or a Relic mix in Forge settings',
  )
  assert.equal(tellAt({ ...quests(artifact), ...elsewhere }), 'refused (activity, setup): Approve an artifact recipe')
})
