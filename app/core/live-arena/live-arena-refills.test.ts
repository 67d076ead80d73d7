/*
 * Checks how inbox refills are chosen, claimed and settled, with times given in seconds after a
 * fixed noon. One helper builds an observation, another runs the real chain from inventory through
 * selection to a new claim. The claim made that way is then the open row that the outcome tests
 * reconcile against later samples and runs. Ledgers are also held against their schema, so a
 * settlement that breaks the order of its times fails here too.
 */
import assert from 'node:assert/strict'
import test from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import { inboxClaimKey } from '../../shared/live-arena-step.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { fits } from '../../shared/shape.ts'
import type { ArenaInboxItem } from '../../shared/snapshot/snapshot.ts'
import { stamp } from '../../shared/time.ts'
import type { LiveArenaObservation } from './live-arena-observation.ts'
import {
  type InboxLedgerRow,
  inboxLedger,
  inventory,
  liveInboxTarget,
  reconcileLiveInbox,
  selectInbox,
  withClaim,
} from './live-arena-refills.ts'
import { noon, observed, policy } from './test-live-arena.ts'

const refill = (ItemId: number, ExpiresUtc: string, Tokens = 5, ResourceTypeId = 7): ArenaInboxItem => ({
  ItemId,
  ResourceTypeId,
  Tokens,
  ExpiresUtc,
})
/**
 * The two refills sit on either side of the one-day limit: seen from noon on 1 January, the first
 * expires in exactly 24 hours and counts as expiring, the second one tick of 100 ns later and does
 * not.
 */
const soon = refill(701, '2026-01-02T12:00:00Z')
const later = refill(702, '2026-01-02T12:00:00.0000001Z')
/**
 * The inbox is stamped with the very moment of the sample, so it is fresh by default. Tokens start
 * at 0 because a claim only counts as untouched with an empty stock. `changes` comes last and can
 * override each of these.
 */
const at = (seconds: number, Items: ArenaInboxItem[], changes: Partial<LiveArenaObservation> = {}) => {
  const observedAtMs = noon + seconds * 1000
  const AsOfUtc = stamp(observedAtMs)
  return observed({ observedAtMs, tokens: 0, inboxRefills: { AsOfUtc, Error: null, Items }, ...changes })
}
/**
 * Gives null when the policy or the ledger lets no refill be taken; otherwise the claim together
 * with the ledger that contains it. The ledger passed in is not changed.
 */
const select = (
  Items: ArenaInboxItem[],
  changes: Partial<LiveArenaPolicy>,
  ledger: InboxLedgerRow[] = [],
  seconds = 0,
) => {
  const observation = at(seconds, Items)
  const now = observation.observedAtMs
  const read = inventory(observation, now)
  assert.ok(read)
  const facts = { inventory: read, observation, policy: { ...policy, ...changes }, ledger, now }
  const item = selectInbox(facts)
  return item && withClaim(item, facts)
}

const expiring = { useExpiringInboxRefills: true }
const additional = { additionalInboxRefillsPerDay: 1 }
const choices: [what: string, chosen: number | undefined, items: ArenaInboxItem[], policy: Partial<LiveArenaPolicy>][] =
  [
    ['a refill that expires in exactly a day', 701, [later, soon], expiring],
    ['no refill that lasts 100 ns longer', undefined, [later], expiring],
    ['only what lasts longer', 702, [soon, later], additional],
    ['no refill of another arena', undefined, [{ ...soon, ResourceTypeId: 3 }], expiring],
    [
      'the smaller of two that expire together',
      703,
      [refill(700, soon.ExpiresUtc, 10), refill(703, soon.ExpiresUtc)],
      expiring,
    ],
  ]
for (const [what, chosen, items, changes] of choices)
  test(`the inbox gives ${what}`, () => assert.equal(select(items, changes)?.claim.itemId, chosen))

test('an inbox that is old or of yesterday says nothing', () => {
  const read = at(0, [soon])
  assert.ok(inventory(read, noon + 5000))
  assert.equal(inventory(read, noon + 5001), null)
  assert.equal(inventory({ ...read, dayKey: '2026-01-02' }, noon), null)
})

/**
 * Issued at noon for 5 tokens. The cast drops the null that `select` may return, so the tests
 * below rest on this selection succeeding.
 */
const claim = select([soon], expiring) as { claim: InboxLedgerRow; inbox: InboxLedgerRow[] }
const targetKey = inboxClaimKey(liveInboxTarget(claim.claim))
const refused = {
  accountId: 7,
  pid: 101,
  action: 'live-arena-match',
  status: 'not-executed',
  targetKey,
  startedAt: '2026-01-01T12:00:00.500Z',
  finishedAt: '2026-01-01T12:00:01.500Z',
} as ActionRun

// The two long numbers count ticks of 100 ns, for the expiry and for the start of the claim's day.
// They differ by 1,296,000,000,000 ticks, which is 129,600 seconds or the 36 hours from midnight
// to noon of the next day.
test('a claim names its refill to 100 ns', () => {
  assert.equal(targetKey, 'claim-inbox-refill:701:639029520000000000:639028224000000000')
})

/**
 * A fourth entry is laid over `refused`, so `{}` means that very run and no entry means no runs at
 * all. The refill holds 5 tokens, hence a stock of 5 proves the claim and 4 leaves it open until
 * patience runs out. In the row about sleep the clock moved an hour but `ageOf` says 2 seconds,
 * and the age decides. The sample at 1.5 seconds falls on the moment the run finished, not after
 * it.
 */
const outcomes: [what: string, status: string, sample: LiveArenaObservation, run?: Partial<ActionRun>][] = [
  ['gone, with its tokens in stock', 'complete', at(2, [], { tokens: 5 })],
  ['gone, with a token spent at once', 'pending', at(2, [], { tokens: 4 })],
  ['gone for a minute, whatever the tokens', 'complete', at(60, [], { tokens: 4 })],
  ['still there', 'pending', at(2, [soon])],
  ['still there after a minute', 'not-executed', at(60, [soon])],
  ['still there after an hour of sleep', 'pending', at(3600, [soon], { ageOf: () => 2000 })],
  ['gone when the clock was set back', 'complete', at(-3600, [], { tokens: 5 })],
  ['still there after a refused run', 'not-executed', at(2, [soon]), {}],
  [
    'still there after a run that never began',
    'not-executed',
    at(2, [soon]),
    { status: 'failed', provablyUnsubmitted: true },
  ],
  ['still there after an uncertain run', 'pending', at(2, [soon]), { status: 'uncertain' }],
  ['still there after a run of an earlier claim', 'pending', at(2, [soon]), { startedAt: '2026-01-01T11:59:59Z' }],
  ['still there while the run ends', 'pending', at(1.5, [soon]), {}],
  [
    'still there in another process',
    'pending',
    at(2, [soon], { client: { pid: 101, startedUtc: '2026-01-01T12:00:01Z' } }),
    {},
  ],
]
for (const [what, status, sample, run] of outcomes)
  test(`a claimed refill is ${what}: ${status}`, () => {
    const runs = run ? [{ ...refused, ...run }] : []
    const ledger = reconcileLiveInbox(claim.inbox, sample, sample.observedAtMs, runs)
    assert.equal(ledger[0]?.status, status)
    // An unsettled ledger must come back as the same array, so that callers can tell by identity
    // whether anything changed.
    assert.equal(ledger === claim.inbox, status === 'pending')
    assert.ok(fits(inboxLedger, ledger))
  })

// The release is recorded with the sample of second 2, and that same sample may not claim again.
// Second 3 brings a new one; its claim replaces the released row, so the ledger still has one.
test('a released refill is claimed again only after another look into the inbox', () => {
  const seen = at(2, [soon])
  const released = reconcileLiveInbox(claim.inbox, seen, seen.observedAtMs, [refused])
  assert.equal(select([soon], expiring, released, 2), null)
  assert.equal(select([soon], expiring, released, 3)?.inbox.length, 1)
})

// The sample is from 23:59:59.5 but the claim is issued at 00:00:00.5 of the next day. The
// settlement is dated one millisecond after the sample, not after the issue, so it stays on the
// day that the set-back clock shows.
test('a claim of the last second before midnight is settled on its day when the clock was set back', () => {
  const midnight = 12 * 3600
  const before = at(midnight - 0.5, [later])
  const read = { asOfMs: before.observedAtMs, items: [later] }
  const now = before.observedAtMs + 1000
  const { inbox } = withClaim(later, { inventory: read, observation: before, policy, ledger: [], now })
  const back = at(midnight - 60, [], { tokens: 5 })
  const [settled] = reconcileLiveInbox(inbox, back, back.observedAtMs, [])
  assert.deepEqual([settled?.status, settled?.completedResetId], ['complete', back.dayKey])
  assert.ok(fits(inboxLedger, [settled]))
})

// The first claim is complete and was not expiring, so it uses up a limit of 1; a limit of 2
// leaves room for refill 703.
test('additional refills are counted by the day', () => {
  const first = select([later], additional)
  const more = refill(703, '2026-01-05T00:00:00Z')
  const taken = at(2, [more], { tokens: 5 })
  const ledger = reconcileLiveInbox(first?.inbox ?? [], taken, taken.observedAtMs, [])
  assert.equal(select([more], additional, ledger, 3), null)
  assert.equal(select([more], { additionalInboxRefillsPerDay: 2 }, ledger, 3)?.claim.itemId, 703)
})

/**
 * Each entry breaks one rule: the day of the observation, the seven fraction digits, the expiry
 * within a day, an inbox at most 5000 ms old at the claim, and the resolution times that a settled
 * row needs.
 */
const damages: Partial<InboxLedgerRow>[] = [
  { resetId: '2026-01-02' },
  { expiresUtc: '2026-01-02T12:00:00Z' },
  { expiring: false },
  { issuedAtMs: noon + 5001 },
  { status: 'complete' },
]
for (const damage of damages)
  test(`a ledger with ${JSON.stringify(damage)} is damaged`, () => {
    assert.ok(fits(inboxLedger, claim.inbox))
    assert.ok(!fits(inboxLedger, [{ ...claim.claim, ...damage }]))
  })
