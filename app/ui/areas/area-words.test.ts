import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ObservedClientView } from '../../shared/observation.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { nameChampionsInText } from '../words/squads.ts'
import { describeProgress } from './cursed-city-sintranos/city-words.ts'
import { demonLordNextKeyCountdown, demonLordReviewGate } from './demon-lord/key-words.ts'

const NOW = Date.parse('2027-01-01T12:00:00Z')
const at = (ms: number) => new Date(NOW + ms).toISOString()

function snapshotWith({ keys = 1, nextKey = 0, captured = 0 }): SnapshotEnvelope {
  const Account = {
    DemonLord: { Error: null, MaxBossKeys: 2, NextKeyAtUtc: at(nextKey) },
    ResourceBalances: [{ ResourceTypeId: 300, Amount: keys }],
  }
  return { captured_utc: at(captured), state: { Account } } as unknown as SnapshotEnvelope
}

const keys: [shown: Parameters<typeof snapshotWith>[0], said: string | null][] = [
  [{ nextKey: 25 * 3_600_000 + 61_000 }, '25:01:01'],
  [{ keys: 2, nextKey: -1 }, 'At cap'],
  [{ nextKey: -1 }, null],
  [{ nextKey: 60_000, captured: -5000 }, '00:01:00'],
  [{ nextKey: 60_000, captured: -5001 }, null],
]

test('the next Demon Lord key is counted down from a fresh read only', () => {
  for (const [given, said] of keys) assert.equal(demonLordNextKeyCountdown(snapshotWith(given), NOW), said)
})

test('a low-damage hold can be acknowledged on a read of at most five seconds', () => {
  const client = (age: number, phase = 'attached') =>
    ({
      phase,
      sampledAt: at(0),
      result: { ok: true, snapshot: snapshotWith({ captured: -age }) },
    }) as ObservedClientView
  assert.equal(demonLordReviewGate(client(5000), false, NOW), null)
  assert.match(demonLordReviewGate(client(5001), false, NOW) ?? '', /^Client read is stale/)
  assert.match(demonLordReviewGate(client(0, 'detached'), false, NOW) ?? '', /^Client is detached/)
})

test('the Cursed City says what it knows of a difficulty', () => {
  const row = { difficulty: 2, total: 40, cleared: 12, open: 0, eclipseKeys: 3, amiusCleared: true, held: 0 } as const
  assert.equal(describeProgress(row), '12/40 cleared · 0 open · 3/3 Eclipse Keys · Amius defeated')
  const unread = { ...row, cleared: null, open: null, eclipseKeys: null, amiusCleared: null, held: 2 }
  assert.equal(describeProgress(unread), 'Clears unknown · 2 held')
  assert.equal(describeProgress(undefined), 'Clears unknown')
})

test('champions are called by their names where the core speaks of ids', () => {
  const name = (text: string) => nameChampionsInText(text, { 5: 290 }, typeId => `type ${typeId}`)
  assert.equal(name('Champion 5 needs gear.'), 'type 290 needs gear.')
  assert.equal(
    name('Both Champions 5 and 9 wear it; champion 5x does not.'),
    'both type 290 and Unknown champion (Raid ID 9) wear it; champion 5x does not.',
  )
})
