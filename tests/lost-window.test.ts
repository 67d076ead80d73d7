import assert from 'node:assert/strict'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { type Browser, chromium, type Page } from 'playwright-core'
import { findBrowser } from '../app/shell/browser-location.ts'
import { startTestGame } from '../simulator/test-game.ts'
import { Desk, PATIENCE_MS, processesNaming, until } from './support/corvane.ts'

test('an account plays on when the page or the browser of its window is killed, and both come back', async t => {
  const game = await startTestGame()
  const desk = new Desk()
  const lookers: Browser[] = []
  t.after(async () => {
    await Promise.all(lookers.map(looker => looker.close()))
    await desk.clear()
    await game.stop()
  })
  // The window as the operator has it, on a machine that may have no screen.
  const program = join(desk.folder, 'browser')
  writeFileSync(program, `#!/bin/sh\nexec ${findBrowser()} --headless=new "$@"`, { mode: 0o755 })
  const core = desk.start(['--dev'], { ...game.env, CORVA_BROWSER: program })

  const portFile = join(desk.appData, 'Corvane', 'window', 'DevToolsActivePort')
  /** The browser makes the file before it writes into it. */
  const port = () => (existsSync(portFile) ? Number.parseInt(readFileSync(portFile, 'utf8'), 10) : Number.NaN)
  /** Whoever saw a page die sees nothing more of the window. */
  async function look(): Promise<Page> {
    await until(() => port() > 0, 'the window')
    const looker = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`)
    lookers.push(looker)
    const page = looker.contexts()[0]?.pages()[0] as Page
    page.setDefaultTimeout(PATIENCE_MS)
    return page
  }
  const press = (page: Page, name: string) => page.getByRole('button', { name }).click()
  const isPlayed = (page: Page) => page.getByRole('button', { name: 'Stop Account 1' }).waitFor()
  const mini = '.window[data-mini]'
  /** Ends the browser's processes whose command line holds this, and waits for others. */
  async function kill(mark: string): Promise<void> {
    const own = () => processesNaming(desk.folder).filter(pid => processesNaming(mark).includes(pid))
    const killed = own()
    for (const pid of killed) process.kill(pid, 'SIGKILL')
    await until(() => own().some(pid => !killed.includes(pid)), 'another process')
  }

  const first = await look()
  await press(first, 'Start Account 1')
  await isPlayed(first)
  await press(first, 'Mini mode')
  await first.locator(mini).waitFor()

  await kill('--type=renderer')
  const reloaded = await look()
  await isPlayed(reloaded)
  await reloaded.locator(mini).waitFor()
  await press(reloaded, 'Full workspace')
  await until(() => reloaded.evaluate<boolean>('innerWidth > 360'), 'the full workspace')

  rmSync(portFile)
  await kill('--remote-debugging-pipe')
  await isPlayed(await look())
  assert.equal(core.process.exitCode, null)
})
