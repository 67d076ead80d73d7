import assert from 'node:assert/strict'
import { test } from 'node:test'
import { quest } from '../../../shared/quests/test-quests.ts'
import { resource } from '../../../shared/resources.ts'
import { doomTowerDefaults } from '../../../shared/settings/doom-tower.ts'
import type { DoomTowerDifficulty, DoomTowerFloor, QuestRow } from '../../../shared/snapshot/snapshot.ts'
import { stamp } from '../../../shared/time.ts'
import type { Changes } from '../../observation/snapshot-rules/cases.ts'
import { view } from '../../observation/snapshot-rules/cases.ts'
import { testRun } from '../../runs/test-runs.ts'
import { factsOf, NOON } from '../test-facts.ts'
import { evaluateDoomTowerTask } from './doom-tower.ts'
import { evaluateDoomTowerSecretRoomTask } from './secret-rooms.ts'
import { evaluateDoomTowerSilverTask, silverQuestBlocker } from './silver-repeats.ts'

type Told = NonNullable<Parameters<typeof factsOf>[0]>

const TOWER = 'Account.DoomTower'
const STARTED = '2026-11-06T16:06:52.698Z'
const bosses = [22_600, 22_700, 22_800]

/** Every tenth floor has a boss, three of them in turn. */
function floors(difficulty: number, passed: number, count = 120): DoomTowerFloor[] {
  return Array.from({ length: count }, (_, index) => ({
    StageId: difficulty * 1000 + index + 1,
    Floor: index + 1,
    HasBoss: index % 10 === 9,
    BossTypeId: index % 10 === 9 ? (bosses[Math.floor(index / 10) % 3] ?? null) : null,
    Passed: index < passed ? true : null,
    PassedAtUtc: null,
  }))
}

function difficulty(DifficultyId: number, Floors: DoomTowerFloor[], parts: Partial<DoomTowerDifficulty> = {}) {
  const indicator = { StageIndicatorStageId: null, StageIndicatorFloor: null }
  return { DifficultyId, ...indicator, RotationStartUtc: STARTED, Floors, Rooms: [], ...parts }
}

const tower = (normal: number, hard: number, changes: Changes = {}): Changes => ({
  [`${TOWER}.Difficulties`]: [difficulty(1, floors(1, normal)), difficulty(2, floors(2, hard))],
  ...changes,
})

const on = (parts: object = {}) => ({ doomTower: { ...doomTowerDefaults, progressionEnabled: true, ...parts } })
const gold = (keys: number | null) => ({ [resource.doomTowerGoldKey]: keys })
const silver = (keys: number | null) => ({ [resource.doomTowerSilverKey]: keys })
const slot = (changes: object) => ({
  [`${TOWER}.Background`]: { StateId: 0, RunId: null, Collectable: null, ...changes },
})

const climbs: [what: string, told: Told, state: string, says: string | RegExp][] = [
  [
    'waves with keys for some of them',
    { sample: tower(2, 120), balances: gold(3) },
    'ready',
    '3 floors from stage 1003 (floor 3, Normal), 3 expected gold keys, stock 3',
  ],
  [
    'a boss before the waves of the other difficulty',
    { sample: tower(2, 9), balances: gold(3) },
    'ready',
    'boss stage 2010 (floor 10, Hard), 1 expected gold key, stock 3',
  ],
  [
    'a rotation that nobody began',
    {
      sample: { [`${TOWER}.Difficulties`]: [difficulty(2, floors(2, 0), { RotationStartUtc: null })] },
      balances: gold(9),
    },
    'ready',
    /^9 floors from stage 2001/,
  ],
  [
    'floors passed without a start of the rotation',
    { sample: { [`${TOWER}.Difficulties`]: [difficulty(2, floors(2, 1), { RotationStartUtc: null })] } },
    'refused',
    /^difficulty 2 has no rotation-start anchor/,
  ],
  [
    'a list with a floor missing',
    { sample: { [`${TOWER}.Difficulties`]: [difficulty(2, floors(2, 119, 119))] } },
    'refused',
    'difficulty 2 has no full floor list to prove completion',
  ],
  [
    'waves without a boss behind them',
    { sample: { [`${TOWER}.Difficulties`]: [difficulty(2, floors(2, 3, 9))] } },
    'refused',
    "difficulty 2's rows after stage 2004 end without a boss boundary",
  ],
  ['everything passed', { sample: tower(120, 120) }, 'complete', /^both difficulties/],
  ['no keys', { sample: tower(0, 0), balances: gold(0) }, 'complete', /^no gold keys remain/],
  ['unread keys', { sample: tower(0, 0), balances: gold(null) }, 'refused', /^the gold-key balance/],
  [
    'a battle in the background',
    { sample: tower(0, 0, slot({ StateId: 1, RunId: '7' })) },
    'refused',
    'a background run (7) is active; reconcile it before starting a block',
  ],
  [
    'a report to collect',
    { sample: tower(0, 0, slot({ StateId: 4, RunId: '7' })) },
    'refused',
    /^a finished background run \(state 4\)/,
  ],
  [
    'what a collected report left',
    { sample: tower(0, 0, slot({ StateId: 3 })), balances: gold(1) },
    'ready',
    /^1 floor /,
  ],
]

for (const [what, told, state, says] of climbs)
  test(`the tower with ${what}: ${state}`, () => {
    const row = evaluateDoomTowerTask(factsOf({ policies: on(), ...told }))
    assert.equal(row?.state, state)
    const text = row?.progress ?? row?.cause ?? ''
    if (says instanceof RegExp) assert.match(text, says)
    else assert.equal(text, says)
  })

const repeats: [what: string, told: Told, state: string, says: RegExp][] = [
  [
    '25 keys',
    { balances: silver(25) },
    'ready',
    /^hero type 22600 repeat on floor 40 \(stage 2040, Hard\), 10× .* 20 expected/,
  ],
  ['3 keys', { balances: silver(3) }, 'ready', / 1× 2× Super Raids, 2 expected silver keys, stock 3$/],
  ['1 key', { balances: silver(1) }, 'complete', /\(1\) cannot cover a 2× Super Raid; waiting for the daily grant$/],
  [
    'a first choice that can’t be repeated yet',
    { policies: on({ silverTargets: [22_800, 22_700] }), sample: tower(0, 20) },
    'ready',
    /^hero type 22700 repeat on floor 20/,
  ],
  [
    'a boss whose floor below is not passed',
    { sample: tower(0, 10, { [`${TOWER}.Difficulties.1.Floors.8.Passed`]: false }) },
    'complete',
    /^DOOM_TOWER_SILVER_NOT_OPENED/,
  ],
  ['a boss that was never beaten', { sample: tower(0, 9) }, 'complete', /^DOOM_TOWER_SILVER_NOT_CLEARED/],
  [
    'Normal first, and no boss to repeat on Hard',
    { policies: on({ difficultyOrder: [1, 2], silverTargets: bosses }), sample: tower(120, 0) },
    'complete',
    /^DOOM_TOWER_SILVER_NORMAL_BOSS_EXCLUDED: [^:]+$/,
  ],
  [
    'a trait to choose in the forest',
    { sample: tower(0, 50, { Views: [view('FoggyForestLevelUpOverlayContext')] }) },
    'refused',
    /trait overlay to clear \(FoggyForestLevelUpOverlayContext\)$/,
  ],
]

for (const [what, told, state, says] of repeats)
  test(`silver keys with ${what}: ${state}`, () => {
    const row = evaluateDoomTowerSilverTask(factsOf({ policies: on(), sample: tower(0, 50), ...told }))
    assert.equal(row?.state, state)
    assert.match(row?.progress ?? row?.cause ?? '', says)
  })

test('why the quest for silver keys can’t be worked', () => {
  const blocker = (parts: object, passed = 50) =>
    silverQuestBlocker(factsOf({ policies: on(parts), sample: tower(0, passed) }))
  assert.equal(blocker({}), null)
  assert.equal(blocker({}, 0), 'No eligible saved Hard repeat boss for this rotation')
  assert.equal(blocker({ silverTargets: null }), 'Choose a Hard repeat boss in Doom Tower settings')
  assert.equal(blocker({ silverEnabled: false }), 'Silver repeats off')
})

const room = (difficultyId: number, ChamberNumber: number, parts: object = {}) => ({
  StageId: difficultyId * 1000 + 800 + ChamberNumber,
  ChamberNumber,
  OpenStageId: 1,
  OpenStageFloor: 5,
  Unlocked: true,
  Completed: false,
  CompletedAtUtc: null,
  ...parts,
})

/** The day gives five silver keys, and both difficulties have rooms. */
function rooms(hard: object[], { prize = {}, ...told }: Told & { prize?: Partial<QuestRow> } = {}) {
  const keys = [{ ResourceTypeId: resource.doomTowerSilverKey, Name: null, Amount: 5 }]
  const day = { QuestId: 9, AdvancedDailyTypeId: 3, TimeDeadlineUtc: '2026-11-14T00:00:00Z', PrizeResources: keys }
  const sample = {
    ...tower(0, 50),
    [`${TOWER}.Difficulties.0.Rooms`]: [room(1, 1)],
    [`${TOWER}.Difficulties.1.Rooms`]: hard,
    Quests: { TotalCount: 1, Quests: [quest(5_362_005, [], { ...day, ...prize })] },
    QuestsError: null,
  }
  const facts = factsOf({ policies: on(), balances: silver(25), sample, ...told })
  return { room: evaluateDoomTowerSecretRoomTask(facts), repeat: evaluateDoomTowerSilverTask(facts) }
}

const locked = { attemptedToday: false, lockedStages: new Set([2802]) }
const records = { ...factsOf().records, secretRooms: locked }

test('on a day that gives five silver keys, one room comes before the repeats', () => {
  const first = rooms([room(2, 3), room(2, 2), room(2, 1, { Unlocked: null })])
  assert.equal(first.room?.targetKey, 'doom-tower-secret-room:2802')
  assert.match(first.repeat?.cause ?? '', /^DOOM_TOWER_SILVER_ROOM_PENDING/)
  const second = rooms([room(2, 2)], { records })
  assert.equal(
    second.room?.progress,
    'secret room chamber 1 (stage 1801, Normal, opened at floor 5), 1 silver key, stock 25',
  )
})

const triedThrice = Array.from({ length: 3 }, () =>
  testRun({ action: 'doom-tower-secret-room', status: 'not-executed', startedAt: stamp(NOON) }),
)

const noRoom: [what: string, found: ReturnType<typeof rooms>, room: RegExp | null][] = [
  [
    'a room is cleared',
    rooms([room(2, 1, { Completed: true, CompletedAtUtc: '2026-11-13T01:00:00Z' })]),
    /^a chamber clear is already confirmed today \(stage 2801/,
  ],
  [
    'a room was tried',
    rooms([room(2, 1)], { records: { ...records, secretRooms: { ...locked, attemptedToday: true } } }),
    /^DOOM_TOWER_ROOM_DAY_ALREADY_STARTED/,
  ],
  [
    'the day gives fewer keys',
    rooms([room(2, 1)], { prize: { PrizeResources: [] } }),
    /^DOOM_TOWER_ROOM_NOT_A_PLUS_FIVE_DAY/,
  ],
  [
    'the room could not be entered again and again',
    rooms([room(2, 1)], { runs: { all: [], session: triedThrice, client: triedThrice } }),
    null,
  ],
  [
    'the room has an unknown result',
    rooms([room(2, 1)], { holdKeys: new Set(['doom-tower-secret-room:stage:2801']) }),
    null,
  ],
  ['the room lacks its squad', rooms([room(2, 1)], { squadGearBlock: () => 'SQUAD_GEAR_MISSING: none' }), null],
]

for (const [what, found, cause] of noRoom)
  test(`the repeats go on when ${what}`, () => {
    assert.equal(found.repeat?.state, 'ready')
    if (cause) assert.match(found.room?.cause ?? '', cause)
  })
