import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectiveHeraldry, readUiPreferences, withAccountHeraldry } from './preferences.ts'

const DEFAULTS = {
  heraldry: 'keep',
  accountHeraldry: {},
  palette: 'medieval',
  reducedMotion: false,
  pausePreset: 'until-resumed',
}

const stored: { name: string; text: string | null; expected: object }[] = [
  { name: 'nothing', text: null, expected: {} },
  { name: 'no JSON', text: '{', expected: {} },
  { name: 'another kind of value', text: '[1]', expected: {} },
  {
    name: 'good members beside bad ones',
    text: '{"heraldry":"orcs","palette":"neon","reducedMotion":"true","pausePreset":15}',
    expected: { heraldry: 'orcs', pausePreset: 15 },
  },
  { name: 'a number as text', text: '{"pausePreset":"15"}', expected: {} },
  {
    name: 'liveries of accounts',
    text: '{"accountHeraldry":{"42":"keep","007":"orcs","43":"ducks","1e3":"orcs"}}',
    expected: { accountHeraldry: { 42: 'keep' } },
  },
]
for (const { name, text, expected } of stored)
  test(`Stored preferences: ${name}`, () => {
    assert.deepEqual(readUiPreferences({ getItem: () => text }), { ...DEFAULTS, ...expected })
  })

test('An account wears its own livery, even none, until it follows the window again', () => {
  const plain = readUiPreferences({ getItem: () => '{"heraldry":"orcs"}' })
  const own = withAccountHeraldry(plain, 42, 'keep')
  assert.deepEqual(
    [effectiveHeraldry(own, 42), effectiveHeraldry(own, 43), effectiveHeraldry(own, null)],
    ['keep', 'orcs', 'orcs'],
  )
  assert.deepEqual(withAccountHeraldry(own, 42, null), plain)
})
