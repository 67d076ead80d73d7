import assert from 'node:assert/strict'
import test from 'node:test'
import { type LiveArenaStep, liveArenaStep, liveArenaStepKey } from './live-arena-step.ts'
import { fits } from './shape.ts'

const plain = { matchId: '', revision: -1, tokens: 7, championIds: [] }
const inMatch = { ...plain, matchId: 'm1', revision: 12 }
const inbox = {
  itemId: 701,
  tokens: 5,
  expiring: true,
  expiresTicks: '639029520000000000',
  resetTicks: '639029088000000000',
}
const claim = { step: 'claim-inbox-refill', ...plain, tokens: 0, inbox }
const refill = { step: 'buy-shop-refill', ...plain, tokens: 0, maxGemRefills: 2 }
const inboxKey = 'claim-inbox-refill:701:639029520000000000:639029088000000000'

const sound: [step: object, key: string][] = [
  [{ step: 'find-opponent', ...plain }, 'find-opponent:-1::7'],
  [{ step: 'collect-reward', ...inMatch, matchId: 'daily', revision: 3, tokens: 0 }, 'collect-reward:3:daily:0'],
  [{ step: 'pick', ...inMatch, championIds: [5, 4] }, 'pick:12:m1:7'],
  [{ step: 'finish', ...inMatch, revision: -1 }, 'finish:-1:m1:7'],
  [{ step: 'finish-overlay', ...inMatch, revision: 2 }, 'finish-overlay:2:m1:7'],
  [claim, inboxKey],
  [refill, 'buy-shop-refill:2'],
]
for (const [step, key] of sound)
  test(`${key} is a step`, () => {
    assert.ok(fits(liveArenaStep, step))
    assert.equal(liveArenaStepKey(step as LiveArenaStep), key)
  })

const faulty: Record<string, object> = {
  'more tokens than an account can hold': { step: 'open', ...plain, tokens: 101 },
  'an aim where there is none': { step: 'open', ...inMatch },
  'a step that nobody knows': { step: 'surrender', ...inMatch },
  'a step named like a method': { step: 'constructor', ...plain },
  'the same champion twice': { step: 'pick', ...inMatch, championIds: [5, 5] },
  'three picks': { step: 'pick', ...inMatch, championIds: [5, 4, 3] },
  'two bans': { step: 'ban', ...inMatch, championIds: [5, 4] },
  'Auto with a champion': { step: 'enable-auto', ...inMatch, championIds: [5] },
  'a blank match': { step: 'enable-auto', ...inMatch, matchId: ' ' },
  'a match id of 129 characters': { step: 'enable-auto', ...inMatch, matchId: 'm'.repeat(129) },
  'a reward of no known kind': { step: 'collect-reward', ...inMatch, matchId: 'hourly' },
  'a third result': { step: 'finish-overlay', ...inMatch, revision: 3 },
  'a pick with a refill': { step: 'pick', ...inMatch, championIds: [5], inbox },
  'a purchase that claims': { step: 'buy-shop-refill', ...plain, tokens: 0, inbox },
  'nine purchases': { ...refill, maxGemRefills: 9 },
  'a claim with tokens in stock': { ...claim, tokens: 5 },
  'a day that begins at noon': { ...claim, inbox: { ...inbox, resetTicks: '639029520000000000' } },
  'a refill that expires as its day begins': { ...claim, inbox: { ...inbox, expiresTicks: inbox.resetTicks } },
  'a refill beyond the calendar': { ...claim, inbox: { ...inbox, expiresTicks: '3155378976000000000' } },
  'ticks with a leading zero': { ...claim, inbox: { ...inbox, resetTicks: '0639029088000000000' } },
}
for (const [what, step] of Object.entries(faulty))
  test(`${what} is refused`, () => assert.ok(!fits(liveArenaStep, step)))
