import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { AUTOSAVE_DELAY_MS, Autosave } from './autosave.ts'
import { settle } from './test-page.ts'

interface Rules {
  enabled: boolean
  power: number
  refills: number
}

const STORED: Rules = { enabled: false, power: 100, refills: 0 }

beforeEach(() => {
  mock.timers.reset()
  mock.timers.enable({ apis: ['setTimeout'] })
})

/** An editor of stored rules, whose saves wait for the test’s answer. */
function editor() {
  const saves: { edited: Rules; changes: Partial<Rules>; answer: (r: Rules) => void; refuse: (e: Error) => void }[] = []
  const autosave = new Autosave<Rules>({
    save: (edited, changes) => new Promise((answer, refuse) => saves.push({ edited, changes, answer, refuse })),
    isValid: ({ power }) => power > 0,
  })
  const close = autosave.subscribe(() => {})
  autosave.takeIn(STORED)
  const wait = () => mock.timers.tick(AUTOSAVE_DELAY_MS)
  const save = (index: number) => saves[index] ?? assert.fail(`save ${index} was not sent`)
  return { autosave, saves, save, wait, close }
}

test('Only the last of several quick edits is sent, with what changed', () => {
  const { autosave, saves, wait } = editor()
  for (const power of [1, 12, 120]) {
    autosave.edit({ power })
    mock.timers.tick(AUTOSAVE_DELAY_MS - 1)
  }
  assert.equal(saves.length, 0)
  wait()
  assert.deepEqual(
    saves.map(({ edited, changes }) => [edited.power, changes]),
    [[120, { power: 120 }]],
  )
})

test('A late answer renews the stored copy, never a newer edit, which is saved next', async () => {
  const { autosave, save, saves, wait } = editor()
  autosave.edit({ power: 200 })
  wait()
  autosave.edit({ power: 300 })
  // The store corrected another member on the way.
  save(0).answer({ ...STORED, power: 200, refills: 5 })
  await settle()
  assert.deepEqual(autosave.state.edited, { ...STORED, power: 300, refills: 5 })
  wait()
  assert.deepEqual(save(1).changes, { power: 300 })
  save(1).answer({ ...STORED, power: 300, refills: 5 })
  await settle()
  wait()
  assert.deepEqual([saves.length, autosave.state.progress], [2, 'saved'])
})

test('An edit undone in time returns to the state before it and sends nothing', () => {
  const { autosave, saves, wait } = editor()
  autosave.edit({ power: 200 })
  assert.equal(autosave.state.progress, 'saving')
  autosave.edit({ power: 100 })
  assert.equal(autosave.state.progress, 'idle')
  wait()
  assert.equal(saves.length, 0)
})

test('An edit that cannot be saved says so, whatever was saved before', async () => {
  const { autosave, save, saves, wait } = editor()
  autosave.edit({ power: 200 })
  wait()
  save(0).answer({ ...STORED, power: 200 })
  await settle()
  autosave.edit({ power: 0 })
  wait()
  assert.deepEqual([saves.length, autosave.state.progress], [1, 'invalid'])
  autosave.edit({ power: 200 })
  assert.equal(autosave.state.progress, 'saved')
})

test('A change from outside is taken in around the edit, and neither lost nor sent back', () => {
  const { autosave, save, wait } = editor()
  autosave.edit({ power: 200 })
  autosave.takeIn({ ...STORED, enabled: true })
  assert.deepEqual(autosave.state.edited, { enabled: true, power: 200, refills: 0 })
  wait()
  assert.deepEqual(save(0).edited, { enabled: true, power: 200, refills: 0 })
  assert.deepEqual(save(0).changes, { power: 200 })
})

test('An edit back to the old value outlives the announcement of the save that it takes back', async () => {
  const { autosave, save, wait } = editor()
  autosave.edit({ power: 200 })
  wait()
  autosave.edit({ power: 100 })
  autosave.takeIn({ ...STORED, power: 200 })
  save(0).answer({ ...STORED, power: 200 })
  await settle()
  wait()
  assert.deepEqual(save(1).changes, { power: 100 })
})

test('A save of the whole record that overran an outside change puts it right', async () => {
  const { autosave, save, wait } = editor()
  autosave.edit({ power: 200 })
  wait()
  autosave.takeIn({ ...STORED, enabled: true })
  save(0).answer({ ...STORED, power: 200 })
  await settle()
  wait()
  assert.deepEqual(save(1).changes, { enabled: true })
})

test('A refused save is tried again only with the next edit', async () => {
  const { autosave, saves, save, wait } = editor()
  autosave.edit({ power: 200 })
  wait()
  save(0).refuse(new Error('Disk full.'))
  await settle()
  wait()
  assert.deepEqual(autosave.state, { edited: { ...STORED, power: 200 }, progress: 'error', error: 'Disk full.' })
  assert.equal(saves.length, 1)
  autosave.edit({ refills: 1 })
  wait()
  assert.deepEqual(save(1).changes, { power: 200, refills: 1 })
})

const closings: { name: string; edits: Partial<Rules>[]; sends: Partial<Rules>[] }[] = [
  { name: 'an unsaved edit is sent at once', edits: [{ power: 200 }], sends: [{ power: 200 }] },
  { name: 'nothing is sent without an edit', edits: [], sends: [] },
  { name: 'an invalid edit is not sent', edits: [{ power: 0 }], sends: [] },
  { name: 'an invalid edit keeps no other back', edits: [{ power: 0 }, { refills: 3 }], sends: [{ refills: 3 }] },
]
for (const { name, edits, sends } of closings)
  test(`On close ${name}`, () => {
    const { autosave, saves } = editor()
    for (const edit of edits) autosave.edit(edit)
    autosave.flush()
    assert.deepEqual(
      saves.map(({ changes }) => changes),
      sends,
    )
  })

test('On close the edit is compared with what is on its way, and sent only once', async () => {
  const { autosave, saves, save, wait, close } = editor()
  autosave.edit({ power: 200 })
  wait()
  autosave.flush()
  assert.equal(saves.length, 1)
  autosave.edit({ power: 100 })
  autosave.flush()
  assert.deepEqual(save(1).changes, { power: 100 })
  close()
  save(0).answer({ ...STORED, power: 200 })
  await settle()
  wait()
  assert.equal(saves.length, 2)
})
