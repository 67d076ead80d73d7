import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CopyWriteResult } from '../../../shared/settings-copy.ts'
import { buildCopyRequest, copyResultNotice, formatCopyValue, groupCopyRows } from './copy-words.ts'

test('only what the scope offers is asked for', () => {
  const include = { order: true, switches: true, assignments: true }
  assert.deepEqual(buildCopyRequest({ scope: 'all-areas', include }).include, include)
  assert.deepEqual(buildCopyRequest({ scope: 'this-area', include }).include, {
    order: false,
    switches: true,
    assignments: false,
  })
})

test('the rows of an area stand together', () => {
  const rows = ['Reward collection', 'Forge', 'Reward collection', ''].map((area, index) => ({
    area,
    key: String(index),
    label: '',
    before: 0,
    after: 1,
    changed: true,
  }))
  const groups = groupCopyRows({ scope: 'all-areas', rows }).map(({ area, rows }) => [area, rows.length])
  assert.deepEqual(groups, [
    ['Reward collection', 2],
    ['Forge', 1],
    ['Classic Arena', 1],
  ])
  assert.deepEqual(groupCopyRows({ scope: 'this-area', rows }), [{ area: 'Included portable rules', rows }])
})

test('values and results are told in words', () => {
  const values: [value: unknown, text: string][] = [
    [null, 'Not saved'],
    [[], 'None'],
    [[1, 2], '1, 2'],
    [true, 'Yes'],
    [145_000, '145000'],
  ]
  for (const [value, text] of values) assert.equal(formatCopyValue(value), text)

  const saved = (area: string): CopyWriteResult => ({
    area,
    kind: '',
    changed: true,
    saved: true,
    policy: '',
    value: 0,
  })
  const failed: CopyWriteResult = { area: 'Forge', kind: '', changed: true, saved: false, error: '' }
  assert.equal(copyResultNotice([failed]), null)
  assert.equal(copyResultNotice([saved('Classic Arena'), failed]), 'Classic Arena settings copied.')
  assert.equal(
    copyResultNotice(['Classic Arena', 'Reward collection', 'Reward collection'].map(saved)),
    'Copied Classic Arena, Reward collection.',
  )
})
