import assert from 'node:assert/strict'
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { after, describe, test } from 'node:test'
import { setTimeout as delay } from 'node:timers/promises'

const folder = mkdtempSync(join(tmpdir(), 'corvane-shell-'))
/** All that were started: a test that fails leaves its program running. */
const programs: ChildProcess[] = []
after(() => {
  for (const program of programs) program.kill('SIGKILL')
  rmSync(folder, { recursive: true, maxRetries: 5 })
})

interface Program {
  process: ChildProcess
  lines: string[]
  ended: Promise<unknown[]>
  /** Its browser and all that belongs to it. */
  browser: number[]
}

async function start(name: string): Promise<Program> {
  const program = join(import.meta.dirname, 'test-program.ts')
  const child = spawn(process.execPath, [program, join(folder, name)], { stdio: ['ignore', 'pipe', 'inherit'] })
  programs.push(child)
  const ended = once(child, 'close')
  const lines: string[] = []
  const output = createInterface(child.stdout)
  output.on('line', line => lines.push(line))
  await Promise.race([once(output, 'line'), ended])
  return { process: child, lines, ended, browser: descendants(child.pid as number) }
}

/** Waits until the program has told so many lines. */
async function told({ lines, process: { exitCode } }: Program, count: number): Promise<string[]> {
  while (lines.length < count && exitCode === null) await delay(20)
  return lines
}

interface Row {
  pid: number
  parent: number
}

/** Without those that have ended and only wait for somebody to ask how. */
function livingProcesses(): Row[] {
  const rows = execFileSync('ps', ['-e', '-o', 'pid=,ppid=,stat='], { encoding: 'utf8' }).trim().split('\n')
  return rows
    .map(row => row.trim().split(/\s+/) as [string, string, string])
    .filter(([, , state]) => !state.startsWith('Z'))
    .map(([pid, parent]) => ({ pid: Number(pid), parent: Number(parent) }))
}

function descendants(ancestor: number, rows = livingProcesses()): number[] {
  return rows.filter(({ parent }) => parent === ancestor).flatMap(({ pid }) => [pid, ...descendants(pid, rows)])
}

/** A process may have ended since it was listed; then there is nothing to read. */
function isPage(pid: number): boolean {
  return spawnSync('ps', ['-ww', '-o', 'args=', '-p', String(pid)], { encoding: 'utf8' }).stdout.includes(
    '--type=renderer',
  )
}

async function allGone(pids: number[]): Promise<void> {
  assert.ok(pids.length > 2)
  const deadline = Date.now() + 30_000
  while (livingProcesses().some(({ pid }) => pids.includes(pid))) {
    assert.ok(Date.now() < deadline, 'Processes of the browser are left.')
    await delay(20)
  }
}

describe('whatever ends the system, nothing of it is left', { concurrency: true }, () => {
  test('a signal, even when it comes twice', async () => {
    const program = await start('signal')
    program.process.kill('SIGTERM')
    program.process.kill('SIGINT')
    assert.deepEqual((await program.ended)[0], 7)
    assert.deepEqual(program.lines, ['loaded', 'beforeQuit', 'allWindowsClosed'])
    await allGone(program.browser)
  })

  test('a signal, when nobody reads its lines any more', async () => {
    const program = await start('silence')
    program.process.stdout?.destroy()
    program.process.kill('SIGTERM')
    assert.deepEqual((await program.ended)[0], 7)
    await allGone(program.browser)
  })

  test('a browser that the operator ends', async () => {
    const program = await start('closing')
    process.kill(program.browser[0] as number, 'SIGTERM')
    assert.deepEqual((await program.ended)[0], 7)
    assert.deepEqual(program.lines, ['loaded', 'allWindowsClosed', 'beforeQuit'])
    await allGone(program.browser)
  })

  test('the sudden death of the core, after which it starts again at once', async () => {
    const program = await start('core')
    program.process.kill('SIGKILL')
    await program.ended
    const next = await start('core')
    assert.deepEqual(next.lines, ['loaded'])
    await allGone(program.browser)
    next.process.kill('SIGTERM')
    await next.ended
    await allGone(next.browser)
  })
})

describe('what goes by itself comes back, and the system goes on', { concurrency: true }, () => {
  test('the browser, again and again', async () => {
    const program = await start('lost-browser')
    process.kill(program.browser[0] as number, 'SIGKILL')
    assert.deepEqual(await told(program, 3), ['loaded', 'activate', 'loaded'])
    await allGone(program.browser)
    process.kill(descendants(program.process.pid as number)[0] as number, 'SIGKILL')
    assert.deepEqual((await told(program, 5)).slice(3), ['activate', 'loaded'])
    program.process.kill('SIGTERM')
    assert.deepEqual((await program.ended)[0], 7)
  })

  test('the page', async () => {
    const program = await start('lost-page')
    process.kill(program.browser.find(isPage) as number, 'SIGKILL')
    assert.deepEqual(await told(program, 2), ['loaded', 'The page ended unexpectedly and was loaded again.'])
    while (!descendants(program.process.pid as number).some(isPage)) await delay(20)
    program.process.kill('SIGTERM')
    assert.deepEqual((await program.ended)[0], 7)
    assert.deepEqual(program.lines.slice(2), ['beforeQuit', 'allWindowsClosed'])
  })
})
