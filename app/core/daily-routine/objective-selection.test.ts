import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import { OPERATION_ACTIONS, ROUTINE_ACTIONS } from '../../shared/actions.ts'
import { quest } from '../../shared/quests/test-quests.ts'
import { resource } from '../../shared/resources.ts'
import { RUN_ORDER_AREA_ACTIONS } from '../../shared/run-order.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { doomTowerDefaults } from '../../shared/settings/doom-tower.ts'
import { dungeonReplayDefaults } from '../../shared/settings/dungeon-replay.ts'
import { grimForestDefaults } from '../../shared/settings/grim-forest.ts'
import type { IronTwinsPolicy } from '../../shared/settings/iron-twins.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { tagArenaDefaults } from '../../shared/settings/tag-arena.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import { HOUR_MS, MINUTE_MS, stamp } from '../../shared/time.ts'
import { type Changes, view } from '../observation/snapshot-rules/cases.ts'
import { operationReservation } from '../runs/operation-baselines.ts'
import { testRun } from '../runs/test-runs.ts'
import { evaluateRoutine } from './objective-selection.ts'
import type { RoutinePolicies } from './routine-policies.ts'
import { type RoutineRow, refusedTask, withDispatchTarget } from './routine-tasks.ts'
import { factsOf, NOON } from './test-facts.ts'

type Told = NonNullable<Parameters<typeof factsOf>[0]>

const ironTwins = { enabled: true, purchaseSundayKeys: false }
const screens = (...names: string[]): Changes => ({ Views: names.map(name => view(name)) })
/** Only the Iron Twins take part, and no quest is read. */
const select = ({ sample, policies, ...told }: Told) => {
  const unread = { Quests: null, QuestsError: 'QUESTS_LIST_NULL' }
  return evaluateRoutine(factsOf({ ...told, sample: { ...unread, ...sample }, policies: { ironTwins, ...policies } }))
    .selection
}

const closed = refusedTask('live-arena-match', 'Live Arena ranked window is closed')
const open: RoutineRow = { ...closed, state: 'ready', cause: 'Live Arena open' }
const liveArena = { ...liveArenaDefaults, enabled: true }
const ranBefore = (run: Partial<ActionRun>) => {
  const session = [testRun({ finishedAt: stamp(NOON - MINUTE_MS), ...run })]
  return { all: session, session, client: session }
}

const cases: [what: string, told: Told, action: string, state: string, cause: string | RegExp | null][] = [
  ['nothing in the way', {}, 'iron-twins', 'ready', null],
  [
    'a sample that proves nothing',
    { sample: { Status: 'waiting-for-game-module' } },
    'tavern-upgrade',
    'refused',
    'client status "waiting-for-game-module" is not a validated read',
  ],
  [
    'a battle',
    { sample: screens('BattleViewContext', 'BattleHUDContext') },
    'tavern-upgrade',
    'refused',
    'a foreground battle is still running',
  ],
  [
    'a result over the remains of its battle',
    { sample: screens('ClientBattleViewContext', 'BattleFinishArenaDialogContext') },
    'return-bastion',
    'ready',
    'return to Bastion from BattleFinishArenaDialogContext',
  ],
  [
    'an overlay over a menu',
    { sample: screens('QuestsDialogContext', 'BankOverlayContext') },
    'return-bastion',
    'ready',
    'return to Bastion from BankOverlayContext',
  ],
  [
    'a boss that the operator fights',
    { sample: screens('BattleHUDContext', 'QuickBattleFinishHydraOverlayContext') },
    'tavern-upgrade',
    'refused',
    'Finish the Hydra result in Raid to continue. Weekly Clan Boss automation is disabled.',
  ],
  [
    'a result of the tower that stays after it was looked at',
    {
      sample: screens('BattleFinishDoomTowerDialogContext'),
      runs: ranBefore({ action: 'doom-tower-reconcile', status: 'not-executed' }),
      tried: ['doom-tower-reconcile'],
    },
    'return-bastion',
    'ready',
    'return to Bastion from BattleFinishDoomTowerDialogContext',
  ],
  [
    'a match that is played by hand',
    {
      sample: screens('LiveArenaDraftDialogContext'),
      liveArena: refusedTask('live-arena-match', 'Live Arena is off.'),
    },
    'tavern-upgrade',
    'refused',
    'waiting for the foreground Live Arena match to finish',
  ],
  [
    'a lobby that the next task has to leave',
    {
      sample: { ...screens('LiveArenaDialogContext'), 'Arena.LiveLobby': { MatchmakingInProgress: false } },
      memory: { screenSince: NOON - 5000 },
    },
    'return-bastion',
    'ready',
    'leave the Live Arena lobby for the next activity',
  ],
  [
    'the shop, in which rewards were collected',
    { sample: screens('ShopAggregatorDialogContext') },
    'return-bastion',
    'ready',
    'leave the shop for the next activity',
  ],
  [
    'a lobby that could not be read',
    { sample: screens('LiveArenaDialogContext') },
    'tavern-upgrade',
    'refused',
    'waiting for a readable, idle Live Arena lobby before leaving',
  ],
  [
    'an unresolved result of the same target',
    { holdKeys: new Set(['iron-twins:stage:15']) },
    'iron-twins',
    'refused',
    /^iron-twins target iron-twins:15 has an unverified result/,
  ],
  [
    'battles that the game fights by itself',
    { background: { mode: 'account', action: 'campaign-daily', runId: '1' } },
    'iron-twins',
    'refused',
    'waiting for the background battle and its results to settle',
  ],
  [
    'squad gear that can’t be had, however long the next try is off',
    { squadGearBlock: () => 'SQUAD_GEAR_MISSING: none', tried: ['iron-twins'] },
    'iron-twins',
    'refused',
    'SQUAD_GEAR_MISSING: none',
  ],
]

for (const [what, told, action, state, cause] of cases)
  test(`${what}: ${action} is ${state}`, () => {
    const selection = select(told)
    assert.deepEqual([selection.action, selection.state], [action, state])
    if (cause instanceof RegExp) assert.match(selection.cause ?? '', cause)
    else assert.equal(selection.cause, cause)
  })

test('an arena waits for a battle of the Grim Forest, unless the client is long back in the Bastion', () => {
  const output = 'grim-forest: status=complete action=team code=GRIM_FOREST_TEAM_RECONCILED account=1'
  const battle = { action: 'grim-forest-daily', status: 'succeeded', output } as const
  const selectAfter = (seconds: number) =>
    select({
      sample: { 'Account.TagTokens': 3 },
      policies: { ironTwins: null, tagArena: { ...tagArenaDefaults, enabled: true } },
      runs: ranBefore({ ...battle, finishedAt: stamp(NOON - seconds * 1000) }),
    })
  assert.equal(selectAfter(30).cause, 'Arena navigation waits for the confirmed Grim Forest battle to settle')
  assert.equal(selectAfter(90).state, 'ready')
  // It was begun before the clock was set back.
  assert.equal(selectAfter(-3600).state, 'ready')
})

test('a reward of the Grim Forest over the Bastion is left to its area, but not for long', () => {
  const reward = screens('VillageContext', 'VillageHUDContext', 'CuriosCongratulationsOverlayContext')
  const selectAfter = (seconds: number) => select({ sample: reward, memory: { screenSince: NOON - seconds * 1000 } })
  assert.equal(selectAfter(30).cause, 'the Grim Forest reward is blocking Bastion and Grim Forest is disabled')
  assert.equal(selectAfter(60).action, 'return-bastion')
})

test('a chest that nobody closes does not keep the client in the Live Arena', () => {
  const chest = screens('LiveArenaDialogContext', 'GachaChestOverlayContext')
  const sample = { ...chest, 'Arena.LiveLobby': { MatchmakingInProgress: false } }
  const selectAfter = (seconds: number) => select({ sample, memory: { screenSince: NOON - seconds * 1000 } })
  assert.equal(selectAfter(30).cause, 'waiting for the Live Arena reward chest overlay to close')
  assert.equal(selectAfter(60).action, 'return-bastion')
})

test('after a step in the lobby the game gets time to show what came of it', () => {
  const lobby = { ...screens('LiveArenaDialogContext'), 'Arena.LiveLobby': { MatchmakingInProgress: false } }
  const selectAfter = (seconds: number, ironTwins: IronTwinsPolicy | null) =>
    select({
      sample: lobby,
      policies: { liveArena, ironTwins },
      liveArena: closed,
      memory: { screenSince: NOON - HOUR_MS },
      runs: ranBefore({ action: 'live-arena-match', finishedAt: stamp(NOON - seconds * 1000) }),
    })
  assert.equal(selectAfter(4, ironTwins).cause, 'waiting to leave the Live Arena lobby')
  assert.equal(selectAfter(5, ironTwins).action, 'return-bastion')
  assert.equal(selectAfter(59, null).action, 'live-arena-match')
  assert.equal(selectAfter(60, null).action, 'return-bastion')
  // It has ended before the clock was set back.
  assert.equal(selectAfter(-3600, null).action, 'return-bastion')
  // Whoever left just before the end of a match is given up would wait for it anew, again and again.
  const awaited = { sample: lobby, awaitsSearch: true, memory: { screenSince: NOON - 2 * MINUTE_MS } }
  assert.equal(select(awaited).cause, 'waiting for the foreground Live Arena match to finish')
})

test('a lobby or settings that stay as they are do not keep the client for ever', () => {
  const settings = { Views: [view('VillageContext'), view('AutoBattleSettingsOverlayContext', 2)] }
  // Hours in which the machine slept do not count.
  const time = NOON + HOUR_MS
  const selectAfter = (sample: Changes, minutes: number) =>
    select({ sample, time, memory: { screenSince: NOON - minutes * MINUTE_MS } })
  const unread = screens('LiveArenaDialogContext')
  assert.equal(selectAfter(settings, 0.5).cause, 'waiting for the Auto Battles settings to close')
  assert.equal(selectAfter(settings, 1).action, 'return-bastion')
  assert.equal(selectAfter(unread, 9).cause, 'waiting for a readable, idle Live Arena lobby before leaving')
  assert.equal(selectAfter(unread, 10).action, 'return-bastion')
  // How long ago an earlier core asked for an opponent can't be known there.
  const awaited = { sample: unread, awaitsSearch: true, memory: { screenSince: NOON - 10 * MINUTE_MS } }
  assert.equal(select(awaited).action, 'return-bastion')
})

test('settings that cover the Bastion are closed once the battles of the game are over', () => {
  const selectWhile = (StateId: number) =>
    select({
      sample: {
        ...screens('VillageContext', 'AutoBattleSettingsOverlayContext'),
        'Account.DoomTower.Background': { StateId, RunId: '1', Collectable: StateId === 2 },
      },
      background: { mode: 'account', action: 'campaign-daily', runId: '1' },
      memory: { screenSince: NOON - HOUR_MS },
    })
  assert.equal(selectWhile(1).cause, 'waiting for the Auto Battles settings to close')
  assert.equal(selectWhile(2).action, 'return-bastion')
})

test('the Run order ranks; what was passed over is told', () => {
  const policies = { liveArena, daily: { ...dailyPolicyDefaults, dailyQuestsEnabled: true } }
  const { action, skipped } = select({ policies, liveArena: open })
  assert.equal(action, 'iron-twins')
  assert.deepEqual(
    skipped.map(row => row.action),
    ['tavern-upgrade', 'artifact-upgrade', 'market-shards', 'summon-champions', 'campaign-daily'],
  )
  const order = factsOf().policies.runOrder.order.toReversed()
  assert.equal(
    select({ policies: { ...policies, runOrder: { order, enabled: {} } }, liveArena: open }).action,
    'live-arena-match',
  )
})

test('what was begun on a screen goes on before the Run order; of two such areas always the same one', () => {
  const policies = {
    cursedCity: { ...cursedCityDefaults, enabled: true },
    dungeons: { ...dungeonReplayDefaults, enabled: true },
  }
  const result = 'BattleFinishDungeonDialogContext'
  assert.equal(select({ sample: screens(result), policies }).action, 'dungeon-replay')
  assert.equal(select({ sample: screens(result, 'CursedCityMapContext'), policies }).action, 'cursed-city-daily')
})

test('an account does not stay where nothing is to be done', () => {
  const off = { ironTwins: null }
  const lobby = { ...screens('LiveArenaDialogContext'), 'Arena.LiveLobby': { MatchmakingInProgress: false } }
  const told = {
    sample: lobby,
    liveArena: closed,
    policies: { ...off, liveArena },
    memory: { screenSince: NOON - 10_000 },
  }
  assert.equal(select(told).action, 'live-arena-match')
  // Rewards are collected in the Bastion.
  assert.equal(select({ ...told, memory: { screenSince: NOON - MINUTE_MS } }).action, 'return-bastion')
  // And so is whatever is ready only there, but for what would lead back here.
  assert.equal(select({ ...told, previewLiveArena: () => open }).action, 'live-arena-match')
  const stages = [{ regionId: 206, difficultyId: 9 as const, stageNumber: 1 }]
  const dungeons = { ...dungeonReplayDefaults, enabled: true, stages }
  const { cause } = select({ ...told, policies: { ...told.policies, dungeons } })
  assert.equal(cause, 'leave the Live Arena lobby for the next activity')
  const waits = select({ ...told, memory: { screenSince: 0 }, tried: ['return-bastion'] })
  assert.equal(waits.action, 'live-arena-match')
  for (const [screen, place] of [
    ['CursedCityMapContext', 'the Cursed City'],
    ['HeroesSelectionHydraDialogContext', 'the clan boss'],
  ] as const) {
    const { cause } = select({ sample: screens(screen), policies: off, memory: { screenSince: 0 } })
    assert.equal(cause, `leave ${place} for the next activity`)
  }
})

/** Every area whose work is written down before it is started. */
const everything: Partial<RoutinePolicies> = {
  daily: { ...dailyPolicyDefaults, dailyQuestsEnabled: true, arenaFarmingEnabled: true },
  classicArena: classicArenaDefaults,
  tagArena: { ...tagArenaDefaults, enabled: true },
  runOrder: { ...factsOf().policies.runOrder, enabled: { 'Demon Lord': true } },
  doomTower: { ...doomTowerDefaults, progressionEnabled: true },
  grimForest: { ...grimForestDefaults, enabled: true },
  ironTwins,
}
/** Work that needs neither keys nor energy. */
const forestReward = quest(1, [], { QuestId: 9, CategoryId: 27, StateId: 30 })
const silverKeys = { ResourceTypeId: resource.doomTowerSilverKey, Name: null, Amount: 5 }
const roomDay = quest(2, [], { QuestId: 8, TimeDeadlineUtc: '2026-11-14T00:00:00Z', PrizeResources: [silverKeys] })
const only = (one: QuestRow) => ({ Quests: { TotalCount: 1, Quests: [one] } })

const unread: [what: string, told: Told][] = [
  ['nothing', {}],
  ['the Classic Arena tokens', { sample: { 'Account.ClassicTokens': null } }],
  ['the Tag Team Arena tokens', { sample: { 'Account.TagTokens': null } }],
  [
    'the rotation of the Doom Tower',
    {
      sample: {
        'Account.DoomTower.StaticRotationId': null,
        'Account.DoomTower.Difficulties.1.Rooms.0.Completed': false,
        ...only(roomDay),
      },
    },
  ],
  ['the energy of the Grim Forest', { balances: { [resource.distortedEnergy]: null }, sample: only(forestReward) }],
  ...Object.values(resource).map((type): [string, Told] => [`resource ${type}`, { balances: { [type]: null } }]),
]

for (const [what, told] of unread)
  test(`with ${what} unread, every task that is offered can be started`, () => {
    const facts = factsOf({ ...told, policies: everything })
    const { rows } = evaluateRoutine(facts)
    const offered = rows.filter(({ state, action }) => state === 'ready' && OPERATION_ACTIONS.has(action))
    assert.ok(offered.length > 0)
    for (const row of offered) {
      const request = withDispatchTarget({ pid: 104, sessionId: 's', accountId: 10_400, action: row.action }, row)
      assert.doesNotThrow(() => operationReservation({ request, snapshot: facts.snapshot, now: NOON, botSession: 'b' }))
    }
  })

test('whatever the routine chooses has its place in the Run order', () => {
  const placed = Object.values(RUN_ORDER_AREA_ACTIONS).flat()
  const others = [...ROUTINE_ACTIONS].filter(action => !placed.includes(action))
  // The way out of a screen goes before all areas.
  assert.deepEqual(others, ['return-bastion'])
})
