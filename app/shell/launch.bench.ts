import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { findBrowser } from './browser-location.ts'
import { attachToPage } from './browser-page.ts'
import { DebuggingPipe } from './debugging-pipe.ts'
import { runInPage } from './page-script.ts'
import { testWindowOptions } from './test-window.ts'
import { BrowserWindow } from './window.ts'

const LAUNCHES = 7
const UNDISTURBED_MS = 800

/** From the start to the first painted page: the window, beside the same browser that opens the same page by itself. */
export async function bench() {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-launch-'))
  const options = testWindowOptions(join(folder, 'page'), samplePage)
  const launches = {
    async window() {
      const started = now()
      const window = new BrowserWindow(options, { folder: join(folder, 'window'), schemes: new Map() })
      await window.loaded
      const painted = (await window.run(firstPaint)) as number
      await window.close()
      return painted - started
    },
    async browser() {
      const started = now()
      const page = pathToFileURL(join(options.pageFolder, options.page)).href
      const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
      const child = spawn(
        findBrowser(),
        [
          '--headless=new',
          '--remote-debugging-pipe',
          `--user-data-dir=${join(folder, 'alone')}`,
          ...root,
          `--app=${page}`,
        ],
        { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
      )
      const ended = new Promise(resolve => child.once('exit', resolve))
      await delay(UNDISTURBED_MS)
      const pipe = new DebuggingPipe(child.stdio[4] as Readable, child.stdio[3] as Writable)
      const { send } = await attachToPage(pipe, false, page)
      const ask = () => runInPage(send, firstPaint)
      // On a busy machine the browser may only now be leaving its empty first page, and the question with it.
      const painted = (await ask().catch(ask)) as number
      pipe.send('Browser.close').catch(() => {})
      await ended
      return painted - started
    },
  }
  try {
    const times: Record<keyof typeof launches, number[]> = { window: [], browser: [] }
    for (let launch = 0; launch < LAUNCHES; launch++)
      for (const way of ['window', 'browser'] as const) times[way].push(await launches[way]())
    const ratio = median(times.window) / median(times.browser)
    return [{ name: 'Launch to the first painted page, as a multiple of the browser alone', ratio, atMost: 1.5 }]
  } finally {
    rmSync(folder, { recursive: true, maxRetries: 5 })
  }
}

/** Runs in the page: the moment of its first painted content. */
const firstPaint = `
  return new Promise(resolve => new PerformanceObserver(paints => {
    const { startTime } = paints.getEntriesByName('first-contentful-paint')[0] ?? {}
    if (startTime) resolve(performance.timeOrigin + startTime)
  }).observe({ type: 'paint', buffered: true }))`

/** As much script and as many elements as the real page; no module, since a page on disk may not load any. */
const samplePage = {
  'index.html': `<!doctype html><title>Page</title><link rel="stylesheet" href="page.css"><script defer src="page.js"></script>`,
  'page.css': 'body { background: #141210; color: #ecd892 }',
  'page.js': `const texts = [${Array.from({ length: 5000 }, (_, id) => `() => 'The text of row ${id} of the page'`)}]
    for (const text of texts.slice(0, 500)) document.body.append(Object.assign(document.createElement('p'), { textContent: text() }))`,
}

function now(): number {
  return performance.timeOrigin + performance.now()
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[values.length >> 1] as number
}
