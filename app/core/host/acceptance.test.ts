import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, mock, test } from 'node:test'
import { runAcceptance } from './acceptance.ts'

const folder = mkdtempSync(join(tmpdir(), 'corva-acceptance-'))
const scriptPath = join(folder, 'script.js')
writeFileSync(scriptPath, 'return null')
after(() => rmSync(folder, { recursive: true }))

const missing = join(folder, 'missing.js')
for (const { name, run = async () => null, path = scriptPath, deadlineMs, line, code } of [
  { name: 'null is a result', line: 'ACCEPTANCE_RESULT {"mode":"demo","result":null}', code: 0 },
  {
    name: 'a whole number of any size is a number',
    run: async () => ({ amountIn: 2n ** 64n }),
    line: 'ACCEPTANCE_RESULT {"mode":"demo","result":{"amountIn":18446744073709551616}}',
    code: 0,
  },
  {
    name: 'an absent value is a failure',
    run: async () => undefined,
    line: 'ACCEPTANCE_ERROR {"mode":"demo","error":"Error: Acceptance script must return its evidence."}',
    code: 1,
  },
  {
    name: 'a script that never ends is cut off',
    run: () => new Promise(() => {}),
    deadlineMs: 5,
    line: 'ACCEPTANCE_ERROR {"mode":"demo","error":"Error: Acceptance script exceeded 30 minutes."}',
    code: 1,
  },
  {
    name: 'a missing script names the file',
    path: missing,
    line: `ACCEPTANCE_ERROR {"mode":"demo","error":"Error: ENOENT: no such file or directory, open '${missing}'"}`,
    code: 1,
  },
])
  test(name, async () => {
    const lines: string[] = []
    const print = (line: string) => void lines.push(line)
    const streams = [mock.method(console, 'log', print), mock.method(console, 'error', print)]
    const shell = { exitCode: 0, quits: 0, quit: () => void shell.quits++ }
    await runAcceptance({
      shell,
      window: { loaded: Promise.resolve(), run },
      scriptPath: path,
      mode: 'demo',
      deadlineMs,
    })
    for (const stream of streams) stream.mock.restore()
    assert.deepEqual([lines, shell.exitCode, shell.quits], [[line], code, 1])
  })
