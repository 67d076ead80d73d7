import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { MINUTE_MS } from '../../app/shared/time.ts'
import { startClock } from './start-clock.ts'

test('time waits for each process that goes by it, until that is gone', async t => {
  await startClock('2026-05-31T12:00Z', 100)
  const idle = spawn(process.execPath, ['-e', 'setInterval(() => {}, 10)'])
  const busy = spawn(process.execPath, ['-e', 'console.log("busy"); for (;;);'])
  t.after(() => [idle, busy].map(child => child.kill('SIGKILL')))
  await once(busy.stdout, 'data')
  const before = Date.now()
  // Half a second is most of a minute here.
  await once(spawn('sleep', ['0.5']), 'exit')
  assert.ok(Date.now() - before < 5000)
  busy.kill('SIGKILL')
  await wait(MINUTE_MS)
})
