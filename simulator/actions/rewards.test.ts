/*
 * Runs each reward action twice in a row in one shared game and compares the printed lines: the
 * first run hands the reward out, the second finds nothing left.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionName } from '../../app/shared/actions.ts'
import { playGame } from './test-play.ts'

/**
 * Both loyalty lines are alike, because that line tells the day, counted from 1970, and not
 * whether energy was given.
 */
const rewards: [action: ActionName, first: string, second: string][] = [
  ['loyalty-reward', 'loyalty: settled serverDay=20783', 'loyalty: settled serverDay=20783'],
  [
    'shop-rewards',
    'shop-rewards: settled claims=2 (daily-gift=0 mystery-shard=2) unsupported=none remaining=0',
    'shop-rewards: settled claims=0 (daily-gift=0 mystery-shard=0) unsupported=none remaining=0',
  ],
  [
    'playtime-rewards',
    'playtime-rewards: settled claims=10 (regular=10 plarium=0) remaining=0',
    'playtime-rewards: settled claims=0 (nothing claimable)',
  ],
  ['gem-mine', 'gem-mine: settled collected=8', 'gem-mine: settled collected=0'],
  ['classic-arena-weekly', 'classic-arena-weekly: collected amount=1', 'classic-arena-weekly: idle amount=0'],
]

test('a reward is there once', async () => {
  const { act, account, world } = playGame(Date.UTC(2026, 10, 26, 12))
  // Twelve hours at one gem per 90 minutes make the 8 gems expected above, well below a full load.
  account().gemMineEmptiedAt = world.now - 12 * 3_600_000
  for (const [action, first, second] of rewards) {
    assert.deepEqual((await act(action)).lines, [first])
    assert.deepEqual((await act(action)).lines, [second])
  }
})
