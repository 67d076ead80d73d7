import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ProcessEnd } from '../engine/engine-process.ts'
import { createAttachChecks } from './attach-checks.ts'

/** Attach checks whose script runs end when told, at a time that only moves when told. */
function check() {
  const clock = { now: 1_000_000 }
  const log: string[] = []
  const started: string[][] = []
  const running: ((end: Partial<ProcessEnd>, output: string) => void)[] = []
  const checks = createAttachChecks({
    demo: false,
    projectRoot: '/app',
    nativeDirectory: '/app/native',
    log: line => log.push(line),
    start: (file, args, options) => {
      started.push([file, ...args])
      const ended = Promise.withResolvers<ProcessEnd>()
      running.push((end, output) => {
        for (const text of output.split('\n')) options?.onOutput?.({ from: 'stdout', text, line: text })
        ended.resolve({ exitCode: null, signal: null, launchError: null, ...end })
      })
      return { ended: ended.promise }
    },
    now: () => clock.now,
  })
  assert.ok(checks)
  /** Ends the run that is going on, and tells what was logged. */
  const end = async (exitCode: number | Error | null, output = '') => {
    running.shift()?.(exitCode instanceof Error ? { launchError: exitCode } : { exitCode }, output)
    await nextTurn()
    return log.splice(0)
  }
  return { checks, clock, started, running, end }
}

const pidOf = (args: string[]) => Number(args[args.indexOf('-ClientPid') + 1])

test('each new game process gets one run of the script, one after the other', async () => {
  const { checks, started, end } = check()
  checks.sync(new Set([7, 8]))
  assert.deepEqual(
    started[0]?.join(' '),
    'powershell.exe -NoProfile -NonInteractive -ExecutionPolicy Bypass -File /app/scripts/Attach-RaidClients.ps1 -Quiet -ClientPid 7 -NativeDirectory /app/native',
  )
  assert.equal(started.length, 1)
  assert.deepEqual(await end(0, ' Attached. \r\n\r\n'), ['Attached.'])
  assert.deepEqual(started.map(pidOf), [7, 8])
  await end(2)
  checks.sync(new Set([7, 8]))
  assert.equal(started.length, 2)
  checks.forget(7)
  checks.sync(new Set([7, 8]))
  assert.deepEqual(started.map(pidOf), [7, 8, 7])
})

test('a failed run is repeated four times, each when a listing comes after its wait', async () => {
  const { checks, clock, started, running, end } = check()
  const pids = new Set([7])
  checks.sync(pids)
  const failed = (cause: string, consequence: string) => `Raid PID 7: helper check failed (${cause}); ${consequence}.`
  assert.deepEqual(await end(1), [failed('exit 1', 'retry in at least 2s')])
  for (const [seconds, consequence] of [
    [2, 'retry in at least 10s'],
    [10, 'retry in at least 30s'],
    [30, 'retry in at least 60s'],
    [60, 'no retries remain'],
  ] as const) {
    clock.now += seconds * 1000 - 1
    checks.sync(pids)
    assert.equal(running.length, 0)
    clock.now += 1
    checks.sync(pids)
    assert.deepEqual(await end(null, 'First.\nNo access.\n'), [
      'First.',
      'No access.',
      failed('No access.', consequence),
    ])
  }
  clock.now += 1_000_000
  checks.sync(pids)
  assert.equal(started.length, 5)
})

test('a run that cannot start has failed', async () => {
  const { checks, end } = check()
  checks.sync(new Set([7]))
  const log = await end(new Error('spawn powershell.exe ENOENT'))
  assert.match(log.join(), /\(spawn powershell\.exe ENOENT\); retry in at least 2s/)
})

test('a run that outlives its process or the checks changes nothing', async () => {
  const { checks, started, end } = check()
  checks.sync(new Set([8]))
  checks.sync(new Set())
  assert.deepEqual(await end(1, 'Gone.'), ['Gone.'])
  checks.sync(new Set([9, 10]))
  checks.stop()
  assert.deepEqual(await end(1, 'Late.'), [])
  assert.equal(started.length, 2)
})
