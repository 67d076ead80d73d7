import assert from 'node:assert/strict'
import { test } from 'node:test'
import { demonLordKeysUsedToday } from './demon-lord-period.ts'
import type { SnapshotEnvelope } from './snapshot/snapshot.ts'

const DAY = '2026-05-01T'
const NEXT = '2026-05-02T'

const cases: { name: string; start: string; refresh?: string; now?: string; keys: number | null }[] = [
  { name: 'starts at the first moment', start: `${DAY}10:00:00Z`, keys: 3 },
  { name: 'starts at the last moment', start: `${DAY}11:00:00Z`, keys: 3 },
  { name: 'starts too late', start: `${DAY}11:00:00.001Z`, keys: null },
  { name: 'starts too early', start: `${DAY}09:59:00Z`, keys: null },
  { name: 'was refreshed', start: `${DAY}10:30:00Z`, refresh: `${NEXT}10:20:00Z`, now: `${NEXT}10:20:00Z`, keys: null },
  { name: 'lasts into the next window', start: `${DAY}10:30:00Z`, now: `${NEXT}10:59:59Z`, keys: 3 },
  { name: 'is over after it', start: `${DAY}10:30:00Z`, now: `${NEXT}11:00:00Z`, keys: null },
]
for (const { name, start, refresh = `${NEXT}12:00:00Z`, now = `${DAY}12:00:00Z`, keys } of cases)
  test(`Demon Lord keys of a period that ${name}`, () => {
    const Difficulties = [{ OwnAttack: { SpentKeys: 1 } }, { OwnAttack: null }, { OwnAttack: { SpentKeys: 2 } }]
    const DemonLord = { Error: null, StartTimeUtc: start, NextRefreshTimeUtc: refresh, Difficulties }
    const snapshot = { captured_utc: `${DAY}11:30:00Z`, state: { Account: { DemonLord } } }
    assert.equal(demonLordKeysUsedToday(snapshot as unknown as SnapshotEnvelope, Date.parse(now)), keys)
  })
