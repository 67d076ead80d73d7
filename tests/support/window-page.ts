import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { after, before, type TestContext } from 'node:test'
import type { AxeResults } from 'axe-core'
import { type Browser, chromium, type Locator, type Page } from 'playwright-core'
import { demoSnapshot, demoTabs } from '../../app/core/observation/demo-fixtures.ts'
import type { ObservationWorkspace, ObservedClientView } from '../../app/shared/observation.ts'
import { type Pushes, requests, subscriptions } from '../../app/shared/requests.ts'
import { findBrowser } from '../../app/shell/browser-location.ts'
import { contentType, fileInFolder } from '../../app/shell/page-files.ts'
import { PATIENCE_MS } from './corvane.ts'

/*
 * The built page in a browser, with a core that the test plays itself. For what the window does on its own; the real
 * core and the real desktop layer have their own tests.
 */

export const ORIGIN = 'https://corvane.localhost/'

export type Answer = (...args: never[]) => unknown

/** Knows nothing but the game clients, until the test gives it more answers. */
export class PlayedCore {
  workspace: ObservationWorkspace
  readonly asked: [method: string, ...args: unknown[]][] = []
  readonly answers: Record<string, Answer> = {
    getObservationSnapshot: (since: number | null) =>
      since === this.#version
        ? { version: this.#version, changed: false }
        : { version: this.#version, changed: true, workspace: this.workspace },
  }
  #version = 1

  constructor(clients: ObservedClientView[]) {
    const recording = { active: false, directory: '', error: null }
    this.workspace = { mode: 'demo', scanError: null, recording, clients }
  }

  /** The window learns of it with its next read. */
  change(clients: ObservedClientView[]): void {
    this.workspace = { ...this.workspace, clients }
    this.#version++
  }

  answer(method: string, args: never[]): unknown {
    this.asked.push([method, ...args])
    const answer = this.answers[method]
    if (!answer) throw new Error(`NOT_AVAILABLE: ${method} is not offered here.`)
    return answer(...args)
  }
}

/** The sample clients, or more of their kind. */
export function sampleClients(count = 5, tick = 0): ObservedClientView[] {
  const now = Date.now()
  const pids = demoTabs().map(({ pid }) => pid)
  return Array.from({ length: count }, (_, index) => {
    const result = demoSnapshot(pids[index % pids.length] as number, tick, now)
    const pid = 101 + index
    result.snapshot.pid = pid
    if (result.snapshot.state.Account) result.snapshot.state.Account.AccountId = pid * 100
    return {
      pid,
      phase: 'attached',
      error: null,
      sessionId: `session-${pid}`,
      port: null,
      result,
      sampledAt: new Date(now).toISOString(),
      inFlight: false,
      events: [],
      dailyKeyUsage: null,
      dailyLiveArenaWins: null,
    }
  })
}

export interface WindowOptions {
  width?: number
  height?: number
  developerTools?: boolean
  /** For everything that is asked of the page, in ms; 0 sets no limit. */
  timeout?: number
}

export async function openWindow(
  browser: Browser,
  core: Pick<PlayedCore, 'answer'>,
  options: WindowOptions = {},
): Promise<Page> {
  const { width = 1440, height = 960, developerTools = false, timeout = PATIENCE_MS } = options
  const page = await browser.newPage({ viewport: { width, height } })
  page.setDefaultTimeout(timeout)
  await servePages(page, 'app/dist')
  await page.exposeFunction('askCore', (method: string, args: never[]) => core.answer(method, args))
  await page.addInitScript(playBridge, { methods: Object.keys(requests), subscriptions, developerTools })
  await page.goto(`${ORIGIN}index.html`)
  return page
}

/** Answers every request of the page from a folder, as the desktop layer does. */
export async function servePages(page: Page, folder: string, headers: Record<string, string> = {}): Promise<void> {
  await page.route(`${ORIGIN}**`, async route => {
    const file = fileInFolder(folder, new URL(route.request().url()).pathname) ?? ''
    const body = await readFile(file).catch(() => null)
    if (!body) return route.fulfill({ status: 404 })
    await route.fulfill({ body, contentType: contentType(file), headers })
  })
}

interface PlayedBridge {
  askCore: (method: string, args: unknown[]) => Promise<unknown>
  listeners: Record<string, ((payload: unknown) => void)[]>
  api: object
}

/** Runs in the page, before its own scripts. */
function playBridge(offer: { methods: string[]; subscriptions: string[]; developerTools: boolean }): void {
  const page = globalThis as unknown as PlayedBridge
  page.listeners = {}
  const methods = offer.methods.map(method => [method, (...args: unknown[]) => page.askCore(method, args)])
  const pushes = offer.subscriptions.map(name => [
    name,
    (listener: (payload: unknown) => void) => {
      const listeners = page.listeners[name] ?? []
      page.listeners[name] = listeners
      listeners.push(listener)
      return () => listeners.splice(listeners.indexOf(listener), 1)
    },
  ])
  const { developerTools } = offer
  const group = 'bannerGallery.'
  const gallery = methods.filter(([name]) => String(name).startsWith(group))
  const bannerGallery = Object.fromEntries(gallery.map(([name, ask]) => [String(name).slice(group.length), ask]))
  page.api = {
    ...Object.fromEntries([...methods, ...pushes]),
    ...(developerTools && { bannerGallery }),
    developerTools,
    headlessWindow: false,
  }
}

export async function push<P extends keyof Pushes>(page: Page, name: P, payload: Pushes[P]): Promise<void> {
  await page.evaluate(
    ([name, payload]) => {
      const { listeners } = globalThis as unknown as PlayedBridge
      for (const listener of listeners[name as string] ?? []) listener(payload)
    },
    [name, payload] as const,
  )
}

/** What stands in the way of assistive technology on the page, or on a part of it, as it is now. */
export async function barriers(page: Page, part = 'html'): Promise<string[]> {
  if (!(await page.evaluate('"axe" in globalThis')))
    await page.evaluate(await readFile(createRequire(import.meta.url).resolve('axe-core'), 'utf8'))
  const { violations } = await page.evaluate<AxeResults>(`axe.run(${JSON.stringify(part)})`)
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  )
}

export function openBrowser(options: Pick<WindowOptions, 'timeout'> = {}): Promise<Browser> {
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  return chromium.launch({ executablePath: findBrowser(), args, timeout: PATIENCE_MS, ...options })
}

/** One browser for the tests of a file. Each test opens a window of its own, which closes with it. */
export function windowsForTests() {
  let browser: Browser
  before(async () => {
    browser = await openBrowser()
  })
  after(() => browser.close())
  return async <Core extends Pick<PlayedCore, 'answer'>>(t: TestContext, core: Core, options: WindowOptions = {}) => {
    const page = await openWindow(browser, core, options)
    t.after(() => page.close())
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
    return { page, core, button }
  }
}

export async function assertFocused(element: Locator): Promise<void> {
  await element.and(element.page().locator(':focus')).waitFor()
}
