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
  const file = new RewrittenFile(join(folder, 'file'), () => content)
  return {
    folder,
    file,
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

test('a write that fails is told, and the next one makes up for it', async t => {
  const { file, change, read, folder } = place(t)
  rmSync(folder, { recursive: true })
  writeFileSync(folder, '')
  change('content')
  await assert.rejects(file.store())
  assert.ok(!file.isStored)
  rmSync(folder)
  mkdirSync(folder)
  await file.store()
  assert.equal(read(), 'content')
})
