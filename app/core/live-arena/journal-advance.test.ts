import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type Advance, advance } from './journal-advance.ts'
import type { LiveArenaObservation } from './live-arena-observation.ts'
import { emptyDay, emptyRecord, type LiveArenaRecord } from './session-record.ts'
import { noon, observed, policy } from './test-live-arena.ts'

const day = '2026-01-01'

/** Samples a second apart; every step is taken. */
function play(samples: Partial<LiveArenaObservation>[], days: LiveArenaRecord['days'] = {}): Advance {
  let record = { ...emptyRecord(7), days }
  let reply: Advance | undefined
  for (const [index, sample] of samples.entries()) {
    const observation = observed({ observedAtMs: noon + index * 1000, ...sample })
    reply = advance({ record, observation, policy, now: observation.observedAtMs })
    record = reply.next
  }
  return reply as Advance
}

test('matches fought by hand count, and a lobby that is behind makes no room for more', () => {
  const recorded = { [day]: { ...emptyDay, fights: 6, losses: 1, tokens: 6 } }
  const usage = (fights: number, losses: number) => ({ usage: { fights, losses, tokens: fights } })
  assert.deepEqual(play([usage(4, 2)], recorded).next.days[day], { ...emptyDay, fights: 6, losses: 2, tokens: 6 })
  assert.deepEqual(play([usage(8, 1)], recorded).next.days[day], { ...emptyDay, fights: 8, losses: 1, tokens: 8 })
})

const requestId = JSON.stringify([7, day, 0, noon])
const search: Partial<LiveArenaObservation> = { phase: 'matchmaking', matchId: null, revision: 1 }
const invited = (dontShowAgain: boolean) => ({ ...search, winStreakPopup: { id: requestId, dontShowAgain } })
const assigned = {
  ...search,
  revision: 2,
  matchId: 'm',
  matchmakingRequestId: requestId,
} as Partial<LiveArenaObservation>

test('an invitation that covers the search is dismissed, and the search goes on', () => {
  assert.equal(play([{}, invited(false)]).reason, 'check-win-streak-dont-show-again')
  assert.equal(play([{}, invited(false), invited(true)]).reason, 'cancel-win-streak')
  const reply = play([{}, invited(false), invited(true), search])
  assert.equal(reply.reason, 'Awaiting an assigned match')
  assert.equal(reply.next.days[day]?.lobby?.dismissedPopup, requestId)
})

test('a match takes over from the search only when the invitation is gone', () => {
  const covered = { ...assigned, winStreakPopup: { id: requestId, dontShowAgain: true } }
  const held = play([{}, invited(true), covered])
  assert.equal(held.reason, 'Awaiting Win Streak popup disappearance on the assigned match')
  assert.equal(held.next.journey?.matchId, null)
  const found = play([{}, invited(true), covered, assigned])
  assert.deepEqual([found.next.journey?.matchId, found.next.days[day]?.lobby?.pending], ['m', null])
})

test('a match is counted once', () => {
  const result = {
    phase: 'result',
    matchId: 'm',
    revision: 9,
    tokens: 4,
    outcome: 'loss',
    quests: [],
  } as Partial<LiveArenaObservation>
  const settled = play([{}, assigned, result])
  assert.equal(settled.kind, 'settled')
  const { fights, losses, matches } = settled.next.days[day] ?? emptyDay
  assert.deepEqual([fights, losses, matches], [3, 2, ['m']])
  assert.equal(
    play([{}, assigned, result], { [day]: { ...emptyDay, fights: 1, tokens: 1, matches: ['m'] } }).reason,
    'Observed match already settled',
  )
})

test('a draft that closes takes nothing from what was seen of it', () => {
  const history = (championIds: number[], bannedSlot: number | null) => {
    const team = { playerName: null, clanName: null, championIds, bannedSlot }
    return { draftHistory: { player: { ...team, playerName: 'Me' }, opponent: team } }
  }
  const drafts = [history([10, 20, 30, 40], 1), history([10, 20, 30], null), history([10, 20, 30, 40], null)]
  const { next } = play([{}, ...drafts.map((draft, index) => ({ ...assigned, revision: 2 + index, ...draft }))])
  assert.deepEqual(next.journey?.draftHistory, history([10, 20, 30, 40], 1).draftHistory)
})
