import assert from 'node:assert/strict'
import fs, { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { writeDurably, writeDurablyAsync, writePatiently } from './durable-file.ts'
import { RewrittenFile } from './rewritten-file.ts'
import { scanNewFiles } from './test-scanner.ts'

function store(path: string, content: string): Promise<void> {
  const file = new RewrittenFile(path, () => content)
  file.change()
  return file.store()
}

for (const [name, write] of Object.entries({ writeDurably, writePatiently, writeDurablyAsync, store }))
  test(`${name} reports nothing as saved that a power cut takes back`, {
    skip: process.platform === 'win32',
  }, async t => {
    const root = mkdtempSync(join(tmpdir(), 'corva-durable-'))
    /** Inodes that were flushed, in order. */
    const flushed: number[] = []
    const { fsyncSync } = fs
    t.mock.method(fs, 'fsyncSync', (handle: number) => {
      flushed.push(fs.fstatSync(handle).ino)
      fsyncSync(handle)
    })
    syncBuiltinESMExports()
    const handle = await open(root)
    const { sync } = handle
    t.mock.method(Object.getPrototypeOf(handle), 'sync', async function (this: FileHandle) {
      flushed.push((await this.stat()).ino)
      await sync.call(this)
    })
    await handle.close()
    t.after(() => {
      t.mock.restoreAll()
      syncBuiltinESMExports()
      rmSync(root, { recursive: true })
    })
    const folder = join(root, 'forge', 'accounts')
    const file = join(folder, '7.json')
    await write(file, 'first')
    const inode = (path: string) => fs.statSync(path).ino
    for (const path of [root, join(root, 'forge')])
      assert.ok(flushed.includes(inode(path)), 'a new folder has a name too')
    assert.equal(flushed.at(-1), inode(folder))
    // The last one may have been cut off before it reached the disk.
    for (const content of ['second', 'second']) {
      flushed.length = 0
      await write(file, content)
      assert.equal(flushed.at(-1), inode(folder))
    }
    assert.equal(readFileSync(file, 'utf8'), 'second')
    assert.deepEqual(readdirSync(folder), ['7.json'])
  })

test('a file that is held is left as it was, with nothing beside it, and holds up no mark', t => {
  const root = mkdtempSync(join(tmpdir(), 'corva-held-'))
  t.after(() => rmSync(root, { recursive: true }))
  const held = Object.assign(new Error('EPERM: operation not permitted, rename'), { code: 'EPERM' })
  scanNewFiles(t, root, Number.POSITIVE_INFINITY)
  // The engine may take what lies beside its records for a part of them.
  assert.throws(() => writeDurably(join(root, '42.attempts.json'), '[]'), held)
  assert.deepEqual(readdirSync(root), [])
  writeDurably(join(root, 'pause-42'), '')
  assert.deepEqual(readdirSync(root), ['pause-42'])
})
