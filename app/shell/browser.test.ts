import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, mock, test } from 'node:test'
import { setTimeout as delay } from 'node:timers/promises'
import { startBrowser } from './browser.ts'
import { findBrowser } from './browser-location.ts'
import { testWindowOptions } from './test-window.ts'

const realBrowser = findBrowser()
let folder: string
let program: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvane-browser-'))
  program = join(folder, 'browser')
  process.env.CORVA_BROWSER = program
})
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 5 }))

/** A browser of its own that does this. */
function playBrowser(script: string): void {
  writeFileSync(program, `#!/bin/sh\n${script}`, { mode: 0o755 })
}

function start(closing = new AbortController().signal, patience?: number) {
  return startBrowser(testWindowOptions(join(folder, 'page'), {}), join(folder, 'window'), closing, patience)
}

/** Keeps silent, and lives on without its pipe; those from the third on may do something else. */
function playSilentBrowser(third = ''): void {
  playBrowser(`echo $$ >> "$0.pids"; [ $(wc -l < "$0.pids") -ge 3 ] && ${third || 'true'}; exec sleep 600`)
}

function livingBrowsers(): number[] {
  return readFileSync(`${program}.pids`, { encoding: 'utf8', flag: 'a+' })
    .trim()
    .split('\n')
    .map(Number)
    .filter(isAlive)
}

function isAlive(pid: number): boolean {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch {
    return false
  }
}

test('a browser that does not start says why', async () => {
  playBrowser('echo "noise\n[7:7:ERROR:x11.cc] Missing display\nExiting." >&2; exit 1')
  await assert.rejects(start(), { message: `${program} did not start (1).\nMissing display\nExiting.` })
})

test('a browser that never answers makes way for another, which may take longer', async () => {
  playSilentBrowser(`exec '${realBrowser}' "$@"`)
  const said = mock.method(console, 'error', () => {})
  const browser = await start(undefined, 1000)
  said.mock.restore()
  assert.deepEqual(
    said.mock.calls.slice(0, 2).map(({ arguments: line }) => line[0]),
    [
      `${program} has not answered for 1 s. Another one is started.`,
      `${program} has not answered for 2 s. Another one is started.`,
    ],
  )
  assert.equal(livingBrowsers().length, 1)
  await browser.close()
  assert.equal(livingBrowsers().length, 0)
})

test('a browser that never answers ends with the window that waits for it', async () => {
  playSilentBrowser()
  const closing = new AbortController()
  const started = assert.rejects(start(closing.signal))
  while (livingBrowsers().length === 0) await delay(20)
  closing.abort()
  await started
  assert.equal(livingBrowsers().length, 0)
})
