import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionName } from '../../shared/actions.ts'
import { dailyQuest, quest, TONIGHT } from '../../shared/quests/test-quests.ts'
import type { DemonLordState, DoomTowerState, SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { ACCOUNT, NOON, type Shown, sampleOf } from '../reconciliation/test-operations.ts'
import { operationReservation } from './operation-baselines.ts'

function reserve(action: ActionName, request: object, shown: Shown) {
  return operationReservation({
    request: { pid: 101, sessionId: 's', accountId: ACCOUNT, action, ...request } as ActionRequest,
    snapshot: sampleOf(shown),
    now: Date.parse(NOON),
    botSession: 'token',
  })
}

const view = (ContextClass: string) => ({ Key: 1, State: 1, Visibility: 1, ContextClass }) as never
const tokens = (ClassicTokens: number) => ({ account: { ClassicTokens } })
const limit = (battleLimit: number, refills = 0) => ({
  arenaPolicy: { battleLimit, useExpiringInboxRefills: false, additionalInboxRefillsPerDay: refills },
})
const classic = (before: number, after: number, allowIncrease = false) => ({
  tokens: { field: 'ClassicTokens', before, after, allowIncrease },
})

const { DoomTower, DemonLord } = sampleOf().state.Account as SnapshotAccount
const [tower] = DoomTower.Difficulties
const floors = (DifficultyId: number, ...passed: boolean[]) => ({
  ...(tower as NonNullable<typeof tower>),
  DifficultyId,
  Floors: passed.map((Passed, index) => {
    const Floor = 9 + index
    return {
      StageId: DifficultyId * 100 + Floor,
      Floor,
      HasBoss: Floor % 10 === 0,
      BossTypeId: 1,
      Passed,
      PassedAtUtc: null,
    }
  }),
  Rooms: [
    {
      StageId: DifficultyId * 1000,
      ChamberNumber: 1,
      OpenStageId: 1,
      OpenStageFloor: 5,
      Unlocked: true,
      Completed: DifficultyId === 1,
      CompletedAtUtc: null,
    },
  ],
})
const climbed = (parts: Partial<DoomTowerState> = {}): Shown => ({
  account: {
    DoomTower: { ...DoomTower, Difficulties: [floors(1, false, true, false), floors(2, true, true, false)], ...parts },
  },
  balances: { 700: 1, 701: 5 },
})
const rotation = { staticRotationId: 73, userRotationId: 73, regionTypeId: 703 }
const gold = { rotation, resource: { id: 700, before: 1, after: 0 } }

const boss = (parts: Partial<DemonLordState> = {}): Shown => {
  const [row] = DemonLord.Difficulties
  const attacked = { GivenDamage: 9, SpentKeys: 1, TotalPower: 1, HeroCount: 5 }
  const rows = [0, 3, 4, 5].map(id => ({ ...row, DifficultyId: id, Revision: id, OwnAttack: id > 3 ? attacked : null }))
  return { account: { DemonLord: { ...DemonLord, Difficulties: rows as never, ...parts } }, balances: { 300: 2 } }
}
const period = '2026-03-04T10:00:00.000Z'

const accessory = { Class: 'QuestCompletionByAction', Code: 27, CountRequired: 4, CountCollected: 1 }

const reserved: [what: string, action: ActionName, request: object, shown: Shown, expected: object][] = [
  [
    'a quest of the day',
    'tavern-upgrade',
    {},
    { quests: [dailyQuest(110_003, 3, { QuestId: 7 }, 1)] },
    {
      target: { key: 'quest:7', questId: 7 },
      periodId: TONIGHT,
      before: { points: 1 },
      expected: { questId: 7, points: 2, complete: true, prototypeId: 110_003 },
    },
  ],
  [
    'all rolls of an upgrade',
    'artifact-upgrade',
    { targetKey: 'own key' },
    { quests: [dailyQuest(110_203, 4, { QuestId: 8 }, 1)] },
    {
      target: { key: 'own key', questId: 8 },
      expected: { questId: 8, points: 4, complete: true, prototypeId: 110_203 },
    },
  ],
  [
    'the accessory quest',
    'artifact-upgrade',
    { accessoryUpgrade: true },
    { quests: [dailyQuest(110_203, 4, { QuestId: 8 }), quest(5_366_002, [accessory], { QuestId: 9 })] },
    {
      periodId: '2026-03-04',
      before: { points: 1 },
      expected: { questId: 9, points: 4, complete: true, prototypeId: 5_366_002 },
    },
  ],
  [
    'a quest that is complete',
    'campaign-daily',
    {},
    { quests: [dailyQuest(110_103, 3, { QuestId: 7, StateId: 30 }, 3)] },
    { expected: { questId: 7, points: 3, complete: true, prototypeId: 110_103 } },
  ],
  [
    'a limited run',
    'classic-arena-farm',
    limit(3),
    tokens(5),
    { target: { key: 'classic-arena-farm' }, expected: classic(5, 2) },
  ],
  ['a run without limit', 'classic-arena-farm', limit(0), tokens(5), { expected: classic(5, 4) }],
  ['no tokens and no refills', 'classic-arena-farm', limit(0), tokens(0), { expected: classic(0, 0) }],
  ['no tokens but refills', 'classic-arena-farm', limit(0, 1), tokens(0), { expected: classic(0, 0, true) }],
  [
    'an opponent',
    'classic-arena-farm',
    { targetOpponentId: 77 },
    tokens(5),
    { target: { key: 'classic-arena:opponent:77', opponentId: 77 } },
  ],
  [
    'gems for a refill',
    'tag-arena-farm',
    { tagArenaPolicy: { maxGemRefillsPerReset: 2 } },
    { account: { TagTokens: 0 } },
    { expected: { tokens: { field: 'TagTokens', before: 0, after: 0, allowIncrease: true } } },
  ],
  [
    'a step',
    'grim-forest-daily',
    {},
    { balances: { 10000: 4 } },
    { before: { energy: 4 }, expected: { resource: { id: 10_000, before: 4, after: 3 } } },
  ],
  [
    'a free step',
    'grim-forest-daily',
    {},
    { balances: { 10000: 4 }, Views: [view('BattleFinishFoggyForestDialogContext')] },
    { expected: { resource: { id: 10_000, before: 4, after: 4, allowZeroDebit: true } } },
  ],
  [
    'a step on a screen that hides the energy',
    'grim-forest-daily',
    {},
    { Views: [view('FoggyForestMapContext')] },
    { before: {}, expected: {} },
  ],
  [
    'a fortress run',
    'iron-twins',
    {},
    { account: { Energy: 10 }, balances: { 1101: 0 } },
    {
      target: { key: 'iron-twins:15', stageId: 15 },
      expected: { resource: { id: 1101, before: 0, after: 0 }, energy: { before: 10, after: 0 } },
    },
  ],
  [
    'the next floor',
    'doom-tower-progression',
    {},
    climbed(),
    {
      target: { key: 'doom-tower-progression:109', stageId: 109, difficultyId: 1, floor: 9 },
      periodId: 'unobserved-key-grant-period:73/73/703',
      before: { keys: 1, passed: 1 },
      expected: { ...gold, floors: { difficultyId: 1, before: 1, after: 2 } },
    },
  ],
  [
    'a chosen floor',
    'doom-tower-block',
    { targetStageId: 211 },
    climbed({ KeyGrantPeriodUtc: '2026-03-04T05:00:00Z' }),
    {
      target: { key: 'doom-tower-block:211', stageId: 211, difficultyId: 2, floor: 11 },
      periodId: '2026-03-04T05:00:00.000Z',
    },
  ],
  [
    'the boss above a passed floor',
    'doom-tower-silver',
    {},
    climbed(),
    {
      target: { key: 'doom-tower-silver:210', stageId: 210, difficultyId: 2 },
      before: { keys: 5 },
      expected: { rotation, resource: { id: 701, before: 5, after: 3 } },
    },
  ],
  [
    'an open room',
    'doom-tower-secret-room',
    {},
    climbed(),
    {
      target: { key: 'doom-tower-secret-room:2000', stageId: 2000, difficultyId: 2 },
      expected: { rotation, resource: { id: 701, before: 5, after: 5 } },
    },
  ],
  [
    'chests before anything else',
    'demon-lord-daily',
    { targetKey: 'demon-lord:5' },
    boss({ PendingChestDifficultyCount: 2 }),
    {
      target: { key: 'demon-lord:chests' },
      periodId: '2026-03-04',
      before: { pendingChests: 2 },
      expected: { pendingChests: { before: 2, after: 1 }, periodId: period },
    },
  ],
  [
    'the hardest fight that is left',
    'demon-lord-daily',
    {},
    boss(),
    {
      target: { key: 'demon-lord:3', stageId: 3, difficultyId: 3 },
      periodId: period,
      before: { keys: 2, spent: 0, damage: 0 },
      expected: {
        periodId: period,
        difficultyId: 3,
        resource: { id: 300, before: 2, after: 1 },
        ownAttack: { spentBefore: 0, spentAfter: 1, damageBefore: 0, damageAfter: 0 },
        revision: 3,
      },
    },
  ],
  [
    'the lowest difficulty',
    'demon-lord-fight',
    { targetStageId: 0 },
    boss(),
    { target: { key: 'demon-lord:0', stageId: 0, difficultyId: 0 } },
  ],
]

for (const [what, action, request, shown, expected] of reserved)
  test(`${action} reserves ${what}`, () => {
    const input = reserve(action, request, shown)
    assert.deepEqual({ ...input, ...expected }, input)
    assert.equal(input.processStartedUtc, '2026-03-04T06:00:00.000Z')
  })

const refused: [action: ActionName, request: object, shown: Shown, reason: string][] = [
  ['iron-twins', {}, { StartedUtc: null }, 'the process generation is unreadable.'],
  ['doom-tower-silver', { targetStageId: 0 }, climbed(), 'targetStageId must be positive for this action.'],
  ['shop-rewards', {}, {}, 'action shop-rewards has no snapshot operation baseline.'],
  [
    'summon-champions',
    { questId: 6 },
    { quests: [dailyQuest(110_000, 3, { QuestId: 7 })] },
    'the quest target or points baseline is unreadable.',
  ],
  ['classic-arena-farm', {}, { account: { ClassicTokens: null } }, 'the ClassicTokens baseline is unreadable.'],
  [
    'grim-forest-daily',
    {},
    { Views: [view('VillageContext')] },
    'the Grim Forest Distorted Energy baseline is unreadable.',
  ],
  ['iron-twins', {}, {}, 'the Iron Twins key or energy baseline is unreadable.'],
  ['doom-tower-silver', {}, climbed({ Error: 'unread' }), 'the Doom Tower rotation is unreadable.'],
  // The floor below its boss is not passed.
  ['doom-tower-silver', { targetStageId: 110 }, climbed(), 'the Doom Tower silver target is unreadable.'],
  ['doom-tower-secret-room', { targetStageId: 1000 }, climbed(), 'the Doom Tower secret-room target is unreadable.'],
  ['doom-tower-block', {}, { ...climbed(), balances: {} }, 'the Doom Tower resource 700 baseline is unreadable.'],
  [
    'demon-lord-daily',
    { targetStageId: 1 },
    boss(),
    'the Demon Lord period, key or difficulty baseline is unreadable.',
  ],
]

for (const [action, request, shown, reason] of refused)
  test(`${action} is refused: ${reason}`, () =>
    assert.throws(() => reserve(action, request, shown), { message: `ACTION_OPERATION_RESERVE_FAILED: ${reason}` }))
