import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'

const folder = mkdtempSync(join(tmpdir(), 'corvane-lock-'))
after(() => rmSync(folder, { recursive: true }))

/** Tries to take the lock and stays; resolves to what it answered. */
async function contend() {
  const module = JSON.stringify(import.meta.resolve('./instance-lock.ts'))
  const program = `import { takeInstanceLock } from ${module}
    console.log(takeInstanceLock(${JSON.stringify(folder)}))
    setInterval(() => {}, 1000)`
  const child = spawn(process.execPath, ['--input-type=module', '--eval', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [answer] = await once(child.stdout, 'data')
  const end = () => {
    child.kill('SIGKILL')
    return once(child, 'exit')
  }
  return { holds: String(answer).trim() === 'true', end }
}

test('of several starts at once exactly one takes the lock, and its sudden death frees it', async () => {
  const starts = await Promise.all([contend(), contend(), contend(), contend()])
  const holders = starts.filter(start => start.holds)
  assert.equal(holders.length, 1)
  await Promise.all(starts.map(start => start.end()))
  const next = await contend()
  assert.equal(next.holds, true)
  await next.end()
  assert.deepEqual(readdirSync(folder), ['instance.lock'], 'a full disk has no room for more')
})
