import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { DailyPolicyStore } from './daily-policy-store.ts'
import { RunOrderStore } from './run-order-store.ts'

const ACCOUNTS = [1, 2, 3, 4, 5]
const ROUNDS = 5

test('whatever moment a process is killed at, its settings are whole', async t => {
  const root = mkdtempSync(join(tmpdir(), 'corva-killed-saves-'))
  t.after(() => rmSync(root, { recursive: true }))
  await Promise.all([0, 1, 2, 3].map(chain => killAgainAndAgain(join(root, String(chain)), chain)))
})

/** Each round goes on from what the killed one left. */
async function killAgainAndAgain(folder: string, chain: number): Promise<void> {
  for (let round = 0; round < ROUNDS; round++) {
    await killWhileSaving(folder, chain + round * 4.7)
    const runOrders = new RunOrderStore(folder)
    const policies = new DailyPolicyStore(join(folder, 'daily-policy.sqlite'))
    for (const accountId of ACCOUNTS) {
      assert.notEqual(runOrders.read(accountId), null)
      assert.ok(policies.settings(accountId))
    }
    policies.close()
  }
}

async function killWhileSaving(folder: string, delay: number): Promise<void> {
  const program = join(import.meta.dirname, 'test-killed-saves.ts')
  const child = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  const exit = once(child, 'exit')
  await Promise.race([once(child.stdout, 'data'), exit])
  await wait(delay)
  child.kill('SIGKILL')
  assert.deepEqual(await exit, [null, 'SIGKILL'])
}
