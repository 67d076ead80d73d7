import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { DoomTowerState, FactionWarsReading, PlaytimeRewards } from '../../shared/snapshot/snapshot.ts'
import { DAY_MS } from '../../shared/time.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { difficultyProgressText, doomTowerClearedSummary } from './area-progress.ts'
import { arenaWinsToday } from './arena-wins.ts'
import { openFactionWarsKeyIds } from './key-stocks.ts'
import { loyaltyRewardStatus, playtimeCountdownText } from './reward-words.ts'

const now = Date.parse('2026-03-04T12:00:00Z')
const at = (seconds: number) => new Date(now + seconds * 1000).toISOString()
const client = {
  identity: { accountId: 7 },
  sessionId: 's',
  dailyLiveArenaWins: { day: '2026-03-03', wins: 4 },
} as Client
const run = (parts: Partial<ActionRun>) => ({ accountId: 7, sessionId: 's', output: '', ...parts }) as ActionRun

const floors = (DifficultyId: number, ...passed: number[]) => ({
  DifficultyId,
  Floors: passed.map(Floor => ({ Floor, Passed: true })),
})
const tower = (fault: string | null, ...Difficulties: object[]) =>
  ({ Error: fault, Difficulties }) as unknown as DoomTowerState
const progress = (hard: number | null) =>
  difficultyProgressText('Stages cleared', difficulty => (difficulty === 2 ? { done: hard, total: 101 } : null))
const playtime = (parts: Partial<PlaytimeRewards>, isFresh = true) =>
  playtimeCountdownText({ Collected: 3, Total: 5, AllUnlockAtUtc: at(90), ResetAtUtc: at(900), ...parts }, now, isFresh)
const login = (parts: Partial<ActionRun>) =>
  loyaltyRewardStatus(
    client,
    [run({ action: 'loyalty-reward', status: 'succeeded', finishedAt: at(-9), ...parts })],
    now,
  )
const settled = `x\r\nloyalty: settled serverDay=${Math.floor(now / DAY_MS)}\r\n`

const cases: [told: string, expected: string][] = [
  [progress(12), 'Stages cleared · Hard 12/101 · Normal not read'],
  [progress(null), 'Progress not read'],
  [doomTowerClearedSummary(tower(null, floors(1, 119, 120), floors(2))), 'Normal floor 120 cleared'],
  [doomTowerClearedSummary(tower(null)), 'No cleared floors read'],
  [doomTowerClearedSummary(tower('No tower.')), 'Progress not read'],
  [playtime({}), '00:01:30 until all unlock'],
  [playtime({ Collected: 5 }, false), 'All collected'],
  [playtime({}, false), 'Countdown unavailable'],
  [playtime({ AllUnlockAtUtc: at(0) }), 'All unlocked'],
  [playtime({ AllUnlockAtUtc: at(900) }), 'Resets before all unlock'],
  [login({ output: settled }), 'Collected'],
  [login({ output: settled, finishedAt: at(-DAY_MS / 1000) }), 'Not confirmed'],
  [login({ status: 'running' }), 'Checking…'],
]

for (const [told, expected] of cases) test(`The overview says "${expected}"`, () => assert.equal(told, expected))

test('A fight that two runs report is one win, and one of yesterday is none', () => {
  const fight = (battleId: string, result: string, seconds = -60) => ({
    at: at(0),
    kind: 'arena-fight',
    battle: { accountId: 7, battleId, result, finishedAt: at(seconds) },
  })
  const series = {
    at: at(0),
    kind: 'tag-arena-series',
    series: { accountId: 7, attemptId: 'a', result: 'loss', finishedAt: at(-60) },
  }
  const runs = [
    run({ summaries: [fight('one', 'win'), fight('two', 'loss'), series] }),
    run({ summaries: [fight('one', 'win'), fight('old', 'win', -50_000)] }),
  ]
  assert.deepEqual(arenaWinsToday(client, runs, now), { classic: 1, tag: 0, live: null })
})

test('The open crypts are known only from a schedule of today', () => {
  const schedule = { DayUtc: '2026-03-04', ValidUntilUtc: at(60), OpenKeyResourceTypeIds: [501], Error: null }
  const open = (parts: Partial<FactionWarsReading>) => openFactionWarsKeyIds({ ...schedule, ...parts }, now)
  assert.deepEqual(open({}), [501])
  for (const parts of [{ DayUtc: '2026-03-03' }, { ValidUntilUtc: at(0) }, { Error: 'No.' }])
    assert.equal(open(parts), null)
})
