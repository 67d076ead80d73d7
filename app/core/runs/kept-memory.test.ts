import assert from 'node:assert/strict'
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { GrowingLines } from '../files/growing-lines.ts'
import { ActionJournal } from './action-journal.ts'
import { OutputLines } from './output-lines.ts'
import { testRun } from './test-runs.ts'

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

const COUNT = 100
const LINE = 'summary|{"kind":"cut off'

/** Something short that is kept, a hundred times; each answers with what keeps it. */
const keepers: Record<string, (folder: string) => (index: number) => unknown> = {
  'a row of the journal': folder => {
    const journal = new ActionJournal({ file: join(folder, 'none.json'), dir: folder })
    return async () => {
      await journal.append(testRun())
      return journal
    }
  },
  'the last line of a file that grows': folder => index => {
    const file = join(folder, `${index}.jsonl`)
    appendFileSync(file, '{"accountId":7}\n')
    const lines = new GrowingLines(file)
    lines.read()
    return lines
  },
  'a summary that cannot be read': () => () => {
    const run = testRun()
    const [, line = ''] = `${LINE}\n`.repeat(4000).split('\n')
    new OutputLines(run).absorb({ from: 'stdout', text: '', line })
    return run
  },
}

for (const [what, open] of Object.entries(keepers))
  test(`${what} holds on to no more than its own bytes`, async t => {
    const keep = open(folderFor(t))
    const kept: unknown[] = []
    const before = memory()
    for (let index = 0; index < COUNT; index++) {
      kept.push(await keep(index))
      // Others use the block of short buffers up.
      for (let used = 0; used < Buffer.poolSize; used += 1000) Buffer.from('x'.repeat(1000))
    }
    assert.ok(memory() - before < 2_000_000)
    assert.equal(kept.length, COUNT)
  })

test('rows that fill files are kept once, and not as they stand there too', async t => {
  const folder = folderFor(t)
  const journal = new ActionJournal({ file: join(folder, 'none.json'), dir: folder })
  const kept = () => {
    collectGarbage()
    return process.memoryUsage().arrayBuffers
  }
  const before = kept()
  for (let index = 0; index < 2 * COUNT; index++) await journal.append(testRun({ output: 'x'.repeat(10_000) }))
  // What was written last goes a moment later.
  for (let tries = 0; tries < 100 && kept() - before > 500_000; tries++) await wait(20)
  assert.ok(kept() - before < 500_000)
  assert.equal(journal.runs.length, 2 * COUNT)
})

function folderFor(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'corva-memory-'))
  t.after(() => rmSync(folder, { recursive: true, maxRetries: 10 }))
  return folder
}

function memory(): number {
  collectGarbage()
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return heapUsed + arrayBuffers
}
