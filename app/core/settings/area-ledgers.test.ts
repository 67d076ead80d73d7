import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { CursedCityStore } from './cursed-city-store.ts'
import { DoomTowerStore } from './doom-tower-store.ts'
import { DungeonReplayStore } from './dungeon-replay-store.ts'
import { FactionWarsStore } from './faction-wars-store.ts'
import { ForgeStore } from './forge-store.ts'
import { IronTwinsStore } from './iron-twins-store.ts'

const now = Date.parse('2026-11-15T09:30:00Z')
const today = '639302976000000000'
const tomorrow = '639303840000000000'
const ironDay = 739_934

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-ledgers-'))
})
afterEach(() => rmSync(root, { recursive: true }))

/** Tick counts stand as text in the cases and as numbers in the file. */
function write(name: string, ledger: unknown): void {
  writeFileSync(join(root, name), JSON.stringify(ledger).replace(/"(\d{18})"/g, '$1'))
}

const clear = {
  pending: false,
  awaitingQuestCredit: true,
  finishId: 'a',
  clearQuest: { complete: false, questId: 12, deadlineUtc: '2026-11-16T00:00:00Z' },
}
const battle = {
  day: today,
  startRequested: true,
  baseline: { accountId: 7 },
  finish: { battleId: 'a', result: 1, resultType: 1, stageId: 5 },
  target: { stage: { stageId: 5 } },
}
const refill = { day: ironDay, window: 1, status: 'complete', refillGems: 150, observedSpend: 0 }

const questions = {
  credit: ['7.attempts.json', () => new CursedCityStore(root).pendingQuestCredit(7, now)],
  dungeon: ['7.battle.json', () => new DungeonReplayStore(root).pendingFinish(7, now)],
  crypt: ['7.battle.json', () => new FactionWarsStore(root).pendingFinish(7, now)],
  potion: ['7.potion.json', () => new DungeonReplayStore(root).pendingPotion(7)],
  refill: ['7.iron-twins-keys.json', () => new IronTwinsStore(root).hasCompletedSundayRefill(7, now)],
  crafts: ['7.attempt.json', () => new ForgeStore(root).activity(7, now)],
} as const

const quest = { id: 3, deadlineUtc: '2026-11-16T00:00:00Z' }
const potion = { accountId: 7, state: 0, target: { quest } }
const crafts = { deadline: tomorrow, used: 2, creditHolds: [5, 6], pending: { target: { accountId: 7 } } }

const cases: [question: keyof typeof questions, what: string, ledger: unknown, answer: unknown][] = [
  ['credit', 'a clear that awaits its credit', [{}, clear], true],
  [
    'credit',
    'a clear of yesterday',
    [{ ...clear, clearQuest: { ...clear.clearQuest, deadlineUtc: '2026-11-15T00:00:00Z' } }],
    false,
  ],
  ['credit', 'a credited clear', [{ ...clear, clearQuest: { ...clear.clearQuest, complete: true } }], false],
  ['credit', 'a clear without a finish', [{ ...clear, finishId: '' }], false],
  ['credit', 'more than a megabyte', [clear, 'x'.repeat(2 ** 20)], false],
  ['dungeon', 'a battle that ended today', [battle], true],
  ['dungeon', 'a battle of a tick later', [{ ...battle, day: '639302976000000001' }], false],
  ['dungeon', 'a settled battle', [{ ...battle, settled: true }], false],
  ['dungeon', 'a battle that ended elsewhere', [{ ...battle, target: { stage: { stageId: 6 } } }], false],
  ['dungeon', 'an unknown result', [{ ...battle, finish: { ...battle.finish, result: 4 } }], false],
  ['dungeon', 'too many battles', Array(4097).fill(battle), false],
  ['crypt', 'a battle that ended today', [battle], true],
  ['crypt', "another account's battle", [{ ...battle, baseline: { accountId: 8 } }], false],
  ['crypt', 'a battle of no known account before one that ended', [{ ...battle, baseline: null }, battle], true],
  ['crypt', 'a settled battle', [{ ...battle, settlement: {} }], false],
  ['crypt', 'an unknown result', [{ ...battle, finish: { ...battle.finish, resultType: 0 } }], false],
  ['potion', 'an open mix', potion, { id: 3, deadline: Date.parse('2026-11-16T00:00:00Z') }],
  ['potion', 'a mix that is done', { ...potion, state: 1 }, null],
  ['potion', "another account's mix", { ...potion, accountId: 8 }, null],
  ['refill', 'a refill of today', { day: ironDay, window: 2, entries: [refill] }, true],
  ['refill', 'a refill that is still open', { day: ironDay, window: 1, entries: [refill] }, false],
  ['refill', 'a refill of yesterday', { day: ironDay - 1, window: 2, entries: [refill] }, false],
  ['refill', 'a smaller purchase', { day: ironDay, window: 2, entries: [{ ...refill, refillGems: 100 }] }, false],
  ['refill', 'an impossible spend', { day: ironDay, window: 2, entries: [{ ...refill, observedSpend: -1 }] }, false],
  ['crafts', 'crafts of today', crafts, { used: 2, pending: true, creditHolds: [5, 6] }],
  ['crafts', 'crafts of yesterday', { ...crafts, deadline: today }, { used: 0, pending: true, creditHolds: [] }],
  [
    'crafts',
    'more credits than crafts give',
    { ...crafts, creditHolds: Array(11).fill(5) },
    { used: 2, pending: true, creditHolds: [] },
  ],
  ['crafts', 'nothing', null, { used: 0, pending: false, creditHolds: [] }],
]

for (const [question, what, ledger, answer] of cases)
  test(`${question}: ${what}`, () => {
    const [file, ask] = questions[question]
    write(file, ledger)
    assert.deepEqual(ask(), answer)
  })

test('without a ledger there is no evidence', () => {
  assert.deepEqual(
    Object.values(questions).map(([, ask]) => ask()),
    [false, false, false, null, false, null],
  )
})

const room = { stageId: 4, defeats: 2, latchedUtc: '2026-11-13T10:30:00Z' }
const rooms: [what: string, ledger: object, expected: { attemptedToday: boolean; locked: number[] } | null][] = [
  ['a room closed 47 hours ago', { days: [], rooms: [room] }, { attemptedToday: false, locked: [4] }],
  [
    'rooms that are open again',
    {
      days: [],
      rooms: [
        { ...room, latchedUtc: '2026-11-13T08:30:00Z' },
        { ...room, defeats: 3 },
        { ...room, latchedUtc: null },
      ],
    },
    { attemptedToday: false, locked: [] },
  ],
  [
    'a day row of today',
    { days: [{ utcDay: '2026-11-15', stageId: 1, difficulty: 2 }], rooms: [] },
    { attemptedToday: true, locked: [] },
  ],
  [
    'a day row without a stage',
    { days: [{ utcDay: '2026-11-15', stageId: 0, difficulty: 2 }], attempts: null, rooms: [] },
    { attemptedToday: false, locked: [] },
  ],
  [
    'an attempt of today',
    { days: [], attempts: [{ atUtc: '2026-11-15T00:00:00Z' }, { atUtc: '2026-11-14T00:00:00Z' }], rooms: [] },
    { attemptedToday: true, locked: [] },
  ],
  [
    'an attempt at no time at all',
    { days: [], attempts: [{ atUtc: '2026-11-15T00:00:00Z' }, { atUtc: '2026-02-30T00:00:00Z' }], rooms: [] },
    { attemptedToday: false, locked: [] },
  ],
  ['a ledger without rooms', { days: [] }, null],
]

for (const [what, ledger, expected] of rooms)
  test(`secret rooms: ${what}`, () => {
    write('7.doom-tower-rooms.json', ledger)
    const schedule = new DoomTowerStore(root).roomSchedule(7, now)
    assert.deepEqual(
      schedule && { attemptedToday: schedule.attemptedToday, locked: [...schedule.lockedStages] },
      expected,
    )
  })
