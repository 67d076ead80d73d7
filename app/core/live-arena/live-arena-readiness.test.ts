import assert from 'node:assert/strict'
import test from 'node:test'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { view } from '../observation/snapshot-rules/cases.ts'
import { liveArenaReadiness } from './live-arena-readiness.ts'
import {
  liveArenaChestOverlayVisible,
  liveArenaForeground,
  liveArenaLobbyReady,
  liveArenaLobbyVisible,
} from './live-arena-screens.ts'
import { noon, sample } from './test-live-arena.ts'

const stocked = { ...liveArenaDefaults, useExpiringInboxRefills: false }

const causes: [cause: string, changes: Record<string, unknown>, policy?: Parameters<typeof liveArenaReadiness>[1]][] = [
  ['The file is damaged.', {}, { error: 'The file is damaged.' }],
  ['Live Arena unlocks at account level 50.', { 'Account.Level': 49, 'Account.LiveTokens': null }],
  ['Live Arena token balance is unreadable.', { 'Account.LiveTokens': null }],
  ['Live Arena lobby is unreadable. No root.', { 'Arena.LiveLobby': null, 'Arena.LiveLobbyError': 'No root.' }],
  ['Open the Live Arena Battle tab in Raid to observe the ranked window.', { 'Arena.LiveLobby': null }],
  [
    'Live Arena ranked window is closed until 2026-01-01T18:00:00.000Z.',
    { 'Arena.LiveLobby.WindowOpen': false, 'Arena.LiveLobby.ScheduleChangesAtUtc': '2026-01-01T18:00:00Z' },
  ],
  [
    'Awaiting a fresh Live Arena schedule observation.',
    { 'Arena.LiveLobby.ScheduleChangesAtUtc': '2026-01-01T12:00:00Z' },
  ],
  [
    'No Live Arena tokens in stock. The ranked adapter cannot verify the earned refill, eligible inbox claims.',
    { 'Account.LiveTokens': 0 },
    liveArenaDefaults,
  ],
  [
    'No Live Arena tokens in stock. The earned refill is already claimed.',
    { 'Account.LiveTokens': 0, 'Arena.LiveLobby.DailyProgress.RefillTaken': true },
  ],
  ['A Live Arena regular reward is blocking matchmaking.', { 'Arena.LiveLobby.BattleButtonState': 2 }],
  ['Ranked matchmaking unavailable. The live match adapter cannot yet submit and verify an owned match.', {}],
]
for (const [cause, changes, policy = stocked] of causes)
  test(`${cause}`, () => assert.equal(liveArenaReadiness(sample(changes).state, policy, noon), cause))

const screens: [classes: string[], holds: string[]][] = [
  [['LiveArenaDialogContext'], ['visible', 'ready']],
  [['LiveArenaDialogContext', 'VillageHUDContext'], ['visible']],
  [
    ['LiveArenaDialogContext', 'GachaChestOverlayContext'],
    ['visible', 'ready', 'chest'],
  ],
  [['GachaChestOverlayContext'], []],
  [['LiveArenaDraftDialogContext'], ['foreground']],
  [['BattleFinishLiveArenaDialogContext'], ['foreground']],
]
for (const [classes, holds] of screens)
  test(`${classes.join(' over ')}: ${holds.join(', ') || 'nothing of the Live Arena'}`, () => {
    const state = sample({ Views: classes.map(name => view(name)), 'Arena.LiveLobby': null }).state
    const tests = {
      foreground: liveArenaForeground(state),
      visible: liveArenaLobbyVisible(state),
      ready: liveArenaLobbyReady(state),
      chest: liveArenaChestOverlayVisible(state),
    }
    assert.deepEqual(
      Object.entries(tests).flatMap(([name, shown]) => (shown ? name : [])),
      holds,
    )
  })

test('a match is in the foreground by what is read of it, and not by a screen that is hidden', () => {
  const hidden = sample({ Views: [view('LiveArenaDraftDialogContext', 2)], 'Arena.LiveLobby': null }).state
  assert.equal(liveArenaForeground(hidden), false)
  assert.equal(liveArenaForeground(sample({ 'Arena.LiveLobby.MatchmakingInProgress': true }).state), true)
  assert.equal(liveArenaForeground(sample({ 'Arena.LiveMatch.MatchmakingInProgress': true }).state), true)
  assert.equal(liveArenaForeground({ Arena: null, Views: null }), false)
})
