/*
 * Runs whole made-up matches and days through the real session rules, and compares the told rows
 * or the final wallet with exact values. The wallet numbers follow from the fixture's token
 * sources and prices, so a change to either shows up here.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { rehearseFixtureDay, rehearseLiveArena } from './live-arena-rehearsal.ts'
import { policy } from './test-live-arena.ts'

const tells = (rows: { phase: string; detail: string }[], phase: string) =>
  rows.filter(row => row.phase === phase).map(row => row.detail)

test('a match is rehearsed from the invitation to its result, whoever picks first', () => {
  for (const tier of ['bronze', 'silver', 'gold'] as const)
    for (const first of [true, false]) {
      const rows = rehearseLiveArena({ accountId: 7, policy, tier, first })
      assert.equal(tells(rows, 'Win Streak').length, 2)
      assert.deepEqual(tells(rows, 'Result'), ['Fixture victory. Confirmed one token spent, 4 remaining.'])
      const picked = rows.filter(row => row.phase === 'Your picks').flatMap(row => row.types)
      // The turns take 1, 2, 2, 2, 2 and 1 champions in alternation: 1 + 2 + 2 for the first side,
      // 2 + 2 + 1 for the second.
      assert.equal(picked.length, 5)
    }
})

test('each way to get tokens is rehearsed', () => {
  const rehearse = (scenario: 'earned' | 'inbox' | 'shop', changes = {}) =>
    rehearseLiveArena({ accountId: 7, policy: { ...policy, ...changes }, tier: 'gold', first: true, scenario })
  assert.deepEqual(tells(rehearse('earned'), 'Daily refill'), ['Claim five earned tokens.'])
  const inbox = rehearse('inbox', { useExpiringInboxRefills: true })
  assert.deepEqual(tells(inbox, 'Inbox refill'), ['Claim 5 tokens from an expiring inbox refill.'])
  const shop = rehearse('shop', { maxGemRefillsPerReset: 1 })
  assert.deepEqual(tells(shop, 'Shop refill'), ['Buy five tokens for 25 fixture gems.'])
  assert.deepEqual(rehearse('shop').at(-1), { phase: 'Hold', detail: 'Shop refills disabled', types: [] })
})

test('a rehearsal needs a starting point, a tier and a first pick', () => {
  const rehearse = (changes: object) => () =>
    rehearseLiveArena({ accountId: 7, policy, tier: 'gold', first: true, ...changes })
  // `toString` is inherited by every plain object, so this fails only if the scenario is looked up
  // among own keys.
  assert.throws(rehearse({ scenario: 'toString' }), /^Error: Choose a rehearsal starting point\.$/)
  assert.throws(rehearse({ tier: 'platinum' }), /^Error: Choose a ranked tier and first pick\.$/)
  assert.throws(rehearse({ first: 1 }), /^Error: Choose a ranked tier and first pick\.$/)
})

test('a day is rehearsed until nothing gives tokens any more', () => {
  const { fights, losses, stopReason } = rehearseFixtureDay({ accountId: 7, policy })
  // Five starting tokens and the five earned after the fifth fight make ten matches, all lost by
  // the fixture.
  assert.deepEqual([fights, losses, stopReason], [10, 10, 'Shop refills disabled'])
  const spends = { ...policy, useExpiringInboxRefills: true, additionalInboxRefillsPerDay: 1, maxGemRefillsPerReset: 2 }
  const rich = rehearseFixtureDay({ accountId: 7, policy: spends })
  // To those ten tokens the shop adds two times 5 and the inbox the other 15. The purchases cost
  // 25 and 50 gems, which leaves 425 of 500.
  assert.deepEqual([rich.fights, rich.gems, rich.stopReason], [35, 425, 'Daily shop refill limit reached'])
})
