/*
 * These tests feed decideLobby short runs of samples and compare the kind and reason of each
 * reply. The helper follow hands the checkpoint and the inbox ledger of one reply to the next
 * call, so a step reserved by one sample is still open when the next is judged. Single-step rows
 * cover the refusals, longer runs cover how an effect is proven, and the last test checks which
 * checkpoints validLobbyCheckpoint accepts.
 */
import assert from 'node:assert/strict'
import test from 'node:test'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { decideLobby, type LobbyCheckpoint, type LobbyFacts, validLobbyCheckpoint } from './live-arena-lobby.ts'
import type { LiveArenaObservation } from './live-arena-observation.ts'
import { noon, observed, policy } from './test-live-arena.ts'

type Step = [kind: string, reason: string, sample?: Partial<LiveArenaObservation>, policy?: Partial<LiveArenaPolicy>]

/**
 * With a client present and a limit above 0, the purchase is decided before any quote is read; a
 * null client lets a sample reach the checks of the shop.
 */
const rehearsed = { tokens: 0, client: null } as const
const earned = { ...rehearsed, usage: { fights: 5, losses: 0, tokens: 5 }, dailyRefill: 'available' } as const
const claimed = { ...earned, dailyRefill: 'claimed' } as const
/**
 * Gems equal to the price are enough: 100 of 100 buys, while the row with 99 is refused.
 */
const shop = { gems: 100, offerId: 'refill', resetId: '2026-01-01', purchases: 0, priceGems: 100 }
const buys = { maxGemRefillsPerReset: 2 }
const popup = (dontShowAgain: boolean) => ({ winStreakPopup: { id: 'search', dontShowAgain } })

/** Samples a second apart; checkpoint and ledger are kept as if they had been saved. */
function follow(steps: Step[], facts: Partial<LobbyFacts> = {}): LobbyCheckpoint | null {
  let kept: Pick<LobbyFacts, 'lobby' | 'inbox'> = { lobby: null, inbox: [], ...facts }
  for (const [index, [kind, reason, sample, changes]] of steps.entries()) {
    const observation = observed({ observedAtMs: noon + index * 1000, ...sample })
    const now = observation.observedAtMs
    // The kept values are spread after the facts, otherwise the starting checkpoint would replace
    // the carried one at every step.
    const reply = decideLobby({
      observation,
      now,
      searchPending: false,
      ...facts,
      ...kept,
      policy: { ...policy, ...changes },
    })
    assert.deepEqual([reply.kind, reply.reason], [kind, reason], `step ${index + 1}`)
    kept = { lobby: reply.lobby, inbox: reply.inbox }
  }
  return kept.lobby
}

/**
 * The last row keeps the default client, so its purchase is asked for without being reserved and
 * the checkpoint stays null like in the refusals.
 */
const replies: Step[] = [
  ['ready', 'Held token available', { tokens: 3 }, buys],
  ['hold', 'Live Arena disabled', {}, { enabled: false }],
  ['hold', 'Daily five-token refill is not yet earned', { ...earned, usage: { fights: 4, losses: 0, tokens: 4 } }],
  ['hold', 'Daily five-token refill is not yet earned', { tokens: 0 }],
  ['hold', 'Shop refills disabled', claimed],
  ['hold', 'Current five-token shop quote or gem balance unknown', claimed, buys],
  ['hold', 'Daily shop refill limit reached', { ...claimed, shop: { ...shop, purchases: 2 } }, buys],
  ['hold', 'Insufficient gems for quoted shop refill', { ...claimed, shop: { ...shop, gems: 99 } }, buys],
  ['action', 'buy-shop-refill', { tokens: 0 }, buys],
]
for (const step of replies) test(`${step[0]}: ${step[1]}`, () => assert.equal(follow([step]), null))

// The last sample repeats the time of the fifth, noon + 4000, at which the cancel was confirmed. A
// popup with the dismissed id in a sample of that same moment is no new invitation, so it is held.
test('a Win Streak invitation is ticked, then cancelled, each once its effect shows', () => {
  const lobby = follow(
    [
      ['action', 'check-win-streak-dont-show-again', popup(false)],
      ['wait', 'Awaiting observed readback for check-win-streak-dont-show-again', popup(false)],
      ['action', 'cancel-win-streak', popup(true)],
      ['wait', 'Awaiting observed readback for cancel-win-streak', popup(true)],
      ['ready', 'Awaiting the owned matchmaking request', {}],
      ['hold', 'Awaiting a newer Win Streak popup observation', { ...popup(true), observedAtMs: noon + 4000 }],
    ],
    { searchPending: true },
  )
  assert.deepEqual([lobby?.pending, lobby?.dismissedPopup], [null, 'search'])
})

// Six tokens leave the claim open although the status says claimed. Once it is confirmed, a refill
// that shows as available again is held, not claimed twice.
test('an earned refill is claimed once, and only five tokens prove it', () => {
  const lobby = follow([
    ['action', 'claim-daily-refill', earned],
    ['wait', 'Awaiting observed readback for claim-daily-refill', { ...claimed, tokens: 6 }],
    ['ready', 'Held token available', { ...claimed, tokens: 5 }],
    ['hold', 'Daily refill claim status regressed', earned],
  ])
  assert.equal(lobby?.claimedFree, true)
})

// The second sample has the 5 tokens but the old shop, so it proves nothing. The third shows 100 -
// 100 = 0 gems and 0 + 1 = 1 purchases.
test('a purchase is proven by tokens, gems and the count of the shop', () => {
  const bought = { ...claimed, tokens: 5, shop: { ...shop, gems: 0, purchases: 1 } }
  const lobby = follow([
    ['action', 'buy-shop-refill', { ...claimed, shop }, buys],
    ['wait', 'Awaiting observed readback for buy-shop-refill', { ...bought, shop }, buys],
    ['ready', 'Held token available', bought, buys],
  ])
  assert.equal(lobby?.confirmedPurchases, 1)
})

test('a checkpoint belongs to its day, and its open step must be possible', () => {
  // Both runs end on an action, which leaves the step pending in the checkpoint.
  const bought = follow([['action', 'buy-shop-refill', { ...claimed, shop }, buys]])
  const free = follow([['action', 'claim-daily-refill', earned]])
  const isValid = (lobby: LobbyCheckpoint | null, parts = {}, day = '2026-01-01') =>
    validLobbyCheckpoint({ ...lobby, ...parts }, day)
  assert.ok(isValid(bought) && isValid(free))
  assert.ok(!isValid(bought, {}, '2026-01-02'))
  // The open purchase was decided at a count of 0, which cannot lie below the confirmed count.
  assert.ok(!isValid(bought, { confirmedPurchases: 1 }))
  assert.ok(!isValid(free, { claimedFree: true }))
})
