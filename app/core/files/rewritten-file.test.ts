import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { RewrittenFile } from './rewritten-file.ts'

function place(t: TestContext) {
  const folder = mkdtempSync(join(tmpdir(), 'corva-rewritten-'))
  t.after(() => rmSync(folder, { recursive: true }))
  let content = ''
  let writes = 0
  const file = new RewrittenFile(join(folder, 'file'), () => {
    writes++
    return content
  })
  return {
    folder,
    file,
    writes: () => writes,
    read: () => readFileSync(file.path, 'utf8'),
    change(text: string) {
      content = text
      file.change()
    },
  }
}

test('each caller waits for its own change, however many come during one write', async t => {
  const { file, change, read, folder } = place(t)
  await Promise.all(
    ['first', 'second', 'third'].map(async text => {
      change(text)
      await file.store()
      assert.ok(read() >= text)
    }),
  )
  assert.equal(read(), 'third')
  assert.ok(file.isStored)
  assert.deepEqual(readdirSync(folder), ['file'])
})

test('what is written at once is not replaced by what was under way', async t => {
  const { file, change, read, folder } = place(t)
  for (let turns = 0; turns < 30; turns++) {
    change('older')
    const underWay = file.store()
    for (let turn = 0; turn < turns; turn++) await nextTurn()
    change('newer')
    file.storeNow()
    await underWay
    assert.equal(read(), 'newer')
    assert.deepEqual(readdirSync(folder), ['file'])
  }
})

test('what has time goes to the disk with what has none, and by itself when nothing comes', async t => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const { file, change, read, writes } = place(t)
  change('first')
  const first = file.storeSoon()
  change('second')
  await file.store()
  t.mock.timers.tick(2000)
  await first
  assert.deepEqual([read(), writes()], ['second', 1])
  change('third')
  const third = file.storeSoon()
  t.mock.timers.tick(2000)
  await third
  assert.deepEqual([read(), writes()], ['third', 2])
})

for (const [name, store] of Object.entries({
  'in the background': (file: RewrittenFile) => file.store(),
  'at once': async (file: RewrittenFile) => file.storeNow(),
}))
  test(`a write ${name} that fails is told, and made up for as soon as it can be`, async t => {
    t.mock.timers.enable({ apis: ['setTimeout'] })
    const { file, change, read, folder } = place(t)
    rmSync(folder, { recursive: true })
    writeFileSync(folder, '')
    change('content')
    for (let tries = 0; tries < 3; tries++) await assert.rejects(store(file))
    assert.ok(file.failure && !file.isStored)
    rmSync(folder)
    mkdirSync(folder)
    while (file.failure) {
      t.mock.timers.tick(2000)
      await nextTurn()
    }
    assert.equal(read(), 'content')
  })
