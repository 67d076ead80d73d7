/*
 * These tests drive decideLiveArenaStep through a ranked match, from the search over draft and
 * battle to the result, and compare the kind and reason of each reply. The helper follow passes
 * the journey of one reply into the next call, so later steps depend on what earlier ones
 * recorded. Most tables add one sample to the shared opening in found and thereby vary a single
 * condition. Sample times matter throughout, because freshness, repeated samples and timeouts are
 * judged by them.
 */
import assert from 'node:assert/strict'
import test from 'node:test'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { DraftFacts } from './draft-selection.ts'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import { decideLiveArenaStep } from './live-arena-match.ts'
import type { LiveArenaObservation } from './live-arena-observation.ts'
import { firstPick, hero, noon, observed, policy } from './test-live-arena.ts'

type Sample = Partial<LiveArenaObservation> | Partial<DraftFacts>
type Step = [kind: string, reason: string, sample: Sample, policy?: Partial<LiveArenaPolicy>]

const startedUtc = '2026-01-01T08:00:00Z'
/**
 * An assigned match is accepted with this id, while the same sample with another id is held. Its
 * last part is noon, the time that follow gives to the first sample, so the search has to be the
 * first step of a run.
 */
const requestId = JSON.stringify([7, '2026-01-01', 0, noon])
const search = (revision: number) => ({ phase: 'matchmaking', revision }) as const
const assigned = { phase: 'matchmaking', revision: 3, matchId: 'm', matchmakingRequestId: requestId } as const
const pick = (revision: number, draft: Partial<DraftFacts> = {}) => ({ ...firstPick, matchId: 'm', revision, ...draft })
/**
 * Five heroes with consecutive numbers: team(1) holds 1 to 5 and team(11) holds 11 to 15, so the
 * two sides never overlap.
 */
const team = (from: number) => [0, 1, 2, 3, 4].map(place => hero(from + place))
const teams = { selfPicks: team(1), opponentPicks: team(11) }
/**
 * The candidates for a ban are the opponent's picks. Both sides may own this turn at once, whereas
 * the same owner in a pick is held as unknown.
 */
const ban = { ...pick(30), ...teams, phase: 'ban', turnId: 'ban', turn: 'both', legalCandidates: team(11) } as const
const battle = (revision: number, autoEnabled: boolean | null) =>
  ({ phase: 'battle', matchId: 'm', revision, autoEnabled }) as const
/**
 * The 4 tokens are one less than the 5 with which the search starts; without that debit the result
 * would be held.
 */
const result: Sample = { phase: 'result', matchId: 'm', revision: 90, tokens: 4, outcome: 'win', quests: [] }

/** Samples a second apart, each judged at once; every journey is kept as if it had been saved. */
function follow(steps: Step[], journey: LiveArenaJourney | null = null): LiveArenaJourney | null {
  for (const [index, [kind, reason, sample, changes]] of steps.entries()) {
    // The sample is spread last, so a step can set its own time in place of the running second.
    const observation = observed({ observedAtMs: noon + index * 1000, ...sample })
    const now = observation.observedAtMs
    // Changes to the policy hold for their own step and are gone at the next one.
    const reply = decideLiveArenaStep({ observation, policy: { ...policy, ...changes }, journey, now })
    assert.deepEqual([reply.kind, reply.reason], [kind, reason], `step ${index + 1}`)
    journey = reply.journey
  }
  return journey
}

/**
 * These two steps take noon and noon + 1000, so a step added after them falls on noon + 2000
 * unless it sets its own time. The match is assigned at revision 3, which is why a later sample at
 * revision 2 counts as regressed.
 */
const found: Step[] = [
  ['action', 'find-opponent', { liveBinding: { startedUtc } }],
  ['wait', 'Awaiting the draft', assigned],
]

// Repeated samples show that no step is asked for twice. Revision 12 offers the turn already
// answered at 10, so nothing is picked until a new turn id arrives at 13. At 14 just one of the
// two heroes asked for shows, and the pick stays open. Battle Auto that falls back to off after
// its readback is not requested again.
test('a match is followed from the search to its result, and each step is taken once', () => {
  const journey = follow([
    ['action', 'find-opponent', {}],
    ['wait', 'Awaiting an assigned match', search(1)],
    ['hold', 'No correlated match identity', { ...assigned, matchmakingRequestId: 'another' }],
    ['wait', 'Awaiting the draft', assigned],
    ['action', 'pick', pick(10)],
    ['wait', 'Awaiting authoritative selection readback', pick(10)],
    ['wait', 'Awaiting opponent', pick(11, { selfPicks: [hero(1)], turn: 'opponent' })],
    ['wait', 'Turn already submitted', pick(12, { selfPicks: [hero(1)] })],
    ['action', 'pick', pick(13, { selfPicks: [hero(1)], requiredCount: 2, turnId: 'second' })],
    ['wait', 'Awaiting authoritative selection readback', pick(14, { selfPicks: [hero(1), hero(2)] })],
    ['action', 'ban', ban],
    ['wait', 'Awaiting opponent', { ...ban, revision: 31, selfBan: 11 }],
    ['action', 'enable-auto', battle(50, false)],
    ['wait', 'Awaiting Battle Auto readback', battle(51, false)],
    ['wait', 'Battle Auto is on', battle(52, true)],
    ['wait', 'Battle Auto already requested for this match', battle(53, false)],
    ['settled', 'Observed match result', result],
    ['wait', 'Match already settled', result],
  ])
  assert.deepEqual([journey?.outcome, journey?.pending, journey?.startTokens], ['win', null, 5])
})

// Hero 1 was asked for. Heroes 1 to 5 contain it, so the pick is matched; heroes 6 to 10 do not,
// so it is superseded. In both cases the pending pick is closed and the ban can follow in the same
// reply.
test('a turn that the game filled otherwise is over', () => {
  for (const [selfPicks, status] of [
    [team(1), 'matched'],
    [team(6), 'superseded'],
  ] as const) {
    const journey = follow([...found, ['action', 'pick', pick(10)], ['action', 'ban', { ...ban, selfPicks }]])
    const chosen = selfPicks.map(one => one.instanceId)
    assert.deepEqual(journey?.readback, { kind: 'pick', expected: [1], observed: chosen, status })
  }
})

test('a sample that was recorded tells its cause again, and asks for nothing twice', () => {
  const journey = follow([...found, ['wait', 'Awaiting opponent', pick(10, { turn: 'opponent' })]])
  // This is the time of the third step above, so these samples are as old as the journey. Each of
  // the three calls starts from that same journey. A sample one second later is enough to act on,
  // even at the unchanged revision 10.
  const same = { observedAtMs: noon + 2000 }
  follow([['wait', 'Awaiting opponent', { ...pick(10, { turn: 'opponent' }), ...same }]], journey)
  follow([['wait', 'Awaiting a newer revision', { ...pick(10), ...same }]], journey)
  follow([['action', 'pick', { ...pick(10), observedAtMs: noon + 3000 }]], journey)
})

const searches: Step[] = [
  ['hold', 'Live Arena disabled', {}, { enabled: false }],
  ['hold', 'No owned matchmaking request', search(1)],
  ['hold', 'Live Arena eligibility is unconfirmed', { eligible: false }],
  ['hold', 'Live Arena window is closed or unknown', { windowClosesAtMs: Number.NaN }],
  ['hold', 'One held token is the only permitted cost', { tokenCost: 2 }],
  ['hold', 'Game-day usage is unknown', { usage: null }],
  ['hold', 'No confirmed Live Arena token', { tokens: 0 }],
]
// A refused search must leave no journey behind, since a journey without a match would need a
// pending request.
for (const step of searches) test(`no search: ${step[1]}`, () => assert.equal(follow([step]), null))

test('only a fresh sample of today starts a search', () => {
  const decide = (age: number, observedAtMs = noon) =>
    decideLiveArenaStep({ observation: observed({ observedAtMs }), policy, journey: null, now: observedAtMs + age })
  // An age of 5000 ms is still fresh and 5001 is not; a negative age means that the sample lies
  // ahead of the clock. The last case is only 3000 ms old, but it is judged at 00:00:01 of the
  // next day.
  assert.equal(decide(5000).kind, 'action')
  assert.equal(decide(5001).reason, 'Fresh game-day observation required')
  assert.equal(decide(-1).reason, 'Fresh game-day observation required')
  assert.equal(decide(3000, Date.parse('2026-01-01T23:59:58Z')).reason, 'Awaiting post-reset usage')
})

/**
 * Runs begin at noon, so this sample comes 25 minutes into the match. That is too late for a
 * battle still going on, but a result is settled all the same.
 */
const late = { observedAtMs: noon + 25 * MINUTE_MS }
/**
 * Each row is the third step after found. The deadline at noon has therefore passed by two
 * seconds, and disabling the arena stops steps in a match that is already under way.
 */
const drafts: Step[] = [
  ['hold', 'Live Arena match identity mismatch', { ...pick(10), matchId: 'other' }],
  ['hold', 'Draft revision or read time regressed', pick(2)],
  ['hold', 'Incomplete or conflicting draft selections', pick(10, { selfBan: 1 })],
  ['hold', 'Unknown draft turn owner', pick(10, { turn: 'both' })],
  ['hold', 'Draft turn is expired or unknown', pick(10, { deadlineMs: noon })],
  ['hold', 'Invalid legal candidates or selection count', pick(10, { requiredCount: null })],
  ['hold', 'Insufficient legal candidates for the whole turn', pick(10, { legalCandidates: [] })],
  ['hold', 'Live Arena disabled', pick(10), { enabled: false }],
  ['hold', 'Live Arena disabled', battle(50, false), { enabled: false }],
  ['wait', 'Battle Auto state is unknown', battle(50, null)],
  ['hold', 'Journey timed out awaiting result', { ...battle(50, true), ...late }],
  ['settled', 'Observed match result', { ...result, ...late }],
]
for (const [kind, reason, sample, changes] of drafts)
  test(`${kind} in a match: ${reason}`, () => {
    follow([...found, [kind, reason, sample, changes]])
  })

test('a search that leads nowhere times out', () => {
  follow([found[0] as Step, ['hold', 'Matchmaking timed out without a correlated match', { ...search(1), ...late }]])
})

const nextDay = { observedAtMs: Date.parse('2026-01-02T00:05:00Z') }
/**
 * The search starts with 5 tokens, so 4 proves the payment, while 5 and 3 do not. Midnight alone
 * does not spoil the proof, but a process with another start time than the one bound in found
 * does.
 */
const payments: [what: string, kind: string, sample: Sample][] = [
  ['one token less', 'settled', { tokens: 4 }],
  ['the same tokens', 'hold', { tokens: 5 }],
  ['two tokens less', 'hold', { tokens: 3 }],
  ['one token less after midnight', 'settled', { ...nextDay, tokens: 4 }],
  ['one token less in another process', 'hold', { ...nextDay, client: { pid: 1, startedUtc: '2026-01-02T00:00:00Z' } }],
]
for (const [what, kind, sample] of payments)
  test(`${what}: the result is ${kind === 'settled' ? 'counted' : 'held'}`, () => {
    const reason = kind === 'settled' ? 'Observed match result' : 'Awaiting a confirmed one-token debit'
    const journey = follow([...found, [kind, reason, { ...result, ...sample } as Sample]])
    // The phase moves on to the result even when the count is held back for want of a proven
    // payment.
    assert.equal(journey?.phase, 'result')
  })
