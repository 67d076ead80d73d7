import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import { MINUTE_MS, stamp } from '../../shared/time.ts'
import { NOON } from '../reconciliation/test-operations.ts'
import { OfferCleanup } from './offer-cleanup.ts'
import { clientOf, endedRun, HOME } from './test-clients.ts'

const noon = Date.parse(NOON)
test('an offer that stays is tried less and less often, and another one at once', () => {
  const cleanup = new OfferCleanup()
  const client = clientOf()
  const runs: ActionRun[] = []
  /** Looks once a minute, and tells in which minutes an offer was to be closed. */
  const triesFor = (offer: string, from: number, to: number) => {
    const tries: number[] = []
    for (let minute = from; minute < to; minute++) {
      const now = noon + minute * MINUTE_MS
      const captured = stamp(now)
      client.result = clientOf({ screens: [...HOME, offer], captured }).result
      if (!cleanup.request(client, runs, now)) continue
      tries.push(minute)
      runs.push(endedRun('close-offers', captured))
    }
    return tries
  }
  assert.deepEqual(triesFor('HeroOfferOverlayContext', 0, 100), [0, 1, 3, 7, 15, 31, 61, 91])
  assert.deepEqual(triesFor('GiftOfferOverlayContext', 100, 104), [100, 101, 103])
})
