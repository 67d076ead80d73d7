import assert from 'node:assert/strict'
import { test } from 'node:test'
import { record, string } from '../../shared/shape.ts'
import { Drafts, typedNumber } from './unsaved.ts'

test('the next page goes on from what is unsaved, unless that no longer fits', t => {
  const kept = new Map<string, string>()
  const localStorage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  }
  Object.defineProperty(globalThis, 'localStorage', { value: localStorage, configurable: true })
  t.after(() => Reflect.deleteProperty(globalThis, 'localStorage'))
  const open = () => new Drafts('stage', record({ stage: typedNumber }))

  for (const stage of [Number.NaN, 7]) {
    open().of(1).renew({ stage })
    assert.deepEqual(open().of(1).state, { stage })
  }
  assert.equal(open().of(2).state, null)
  assert.equal(new Drafts('stage', record({ stage: string })).of(1).state, null)
  const draft = open().of(1)
  draft.renew(null)
  assert.equal(kept.size, 0)
})
