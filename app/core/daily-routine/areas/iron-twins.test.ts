import assert from 'node:assert/strict'
import { test } from 'node:test'
import { resource } from '../../../shared/resources.ts'
import { factsOf } from '../test-facts.ts'
import { evaluateIronTwinsTask } from './iron-twins.ts'

const SUNDAY = Date.parse('2026-11-15T12:00:00Z')

const cases: [keys: number | null, energy: number, now: number | undefined, state: string, says: RegExp][] = [
  [6, 120, undefined, 'ready', /6 fortress keys available/],
  [6, 119, undefined, 'complete', /energy 119 cannot cover 6 stage-15/],
  [0, 120, undefined, 'complete', /waiting for the daily grant/],
  [0, 120, SUNDAY, 'complete', /the Sunday refill/],
  [null, 120, undefined, 'refused', /never an empty stock/],
]

for (const [keys, energy, now, state, says] of cases)
  test(`${keys} fortress keys and ${energy} energy${now ? ' on a Sunday' : ''}: ${state}`, () => {
    const row = evaluateIronTwinsTask(
      factsOf({
        now,
        balances: { [resource.fortressKey]: keys },
        sample: { 'Account.Energy': energy },
        policies: { ironTwins: { enabled: true, purchaseSundayKeys: true } },
      }),
    )
    assert.equal(row?.state, state)
    assert.match(row?.progress ?? row?.cause ?? '', says)
    assert.equal(row?.targetKey, state === 'ready' ? 'iron-twins:15' : undefined)
    assert.equal(row?.waitingForResources, state === 'complete' ? true : undefined)
  })

test('an area that is off has no row', () => {
  assert.equal(
    evaluateIronTwinsTask(factsOf({ policies: { ironTwins: { enabled: false, purchaseSundayKeys: true } } })),
    null,
  )
})
