import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ServeScheme } from './page-requests.ts'
import type { BridgeSurface, WindowOptions } from './platform.ts'
import { BrowserWindow } from './window.ts'

export interface TestWindow {
  /** Holds the page's folder `page` and the window's data. */
  folder: string
  window: BrowserWindow
  /** What the page reported, since the test emptied the list. */
  errors: string[]
  end(): Promise<void>
}

const noBridge: BridgeSurface = {
  flags: {},
  methods: [],
  repeats: () => null,
  groups: {},
  subscriptions: [],
  handle: () => {},
}

/** A headless window on a page made of these files. */
export async function openTestWindow(
  files: Record<string, string>,
  bridge = noBridge,
  schemes: Record<string, ServeScheme> = {},
): Promise<TestWindow> {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-window-'))
  const options = testWindowOptions(join(folder, 'page'), files)
  const surroundings = { folder: join(folder, 'window'), schemes: new Map(Object.entries(schemes)) }
  const window = new BrowserWindow({ ...options, bridge }, surroundings)
  const errors: string[] = []
  window.onPageError(text => errors.push(text))
  const end = async () => {
    await window.close()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  }
  await window.loaded
  return { folder, window, errors, end }
}

export function testWindowOptions(pageFolder: string, files: Record<string, string>): WindowOptions {
  mkdirSync(pageFolder, { recursive: true })
  for (const [name, content] of Object.entries(files)) writeFileSync(join(pageFolder, name), content)
  return {
    title: 'Corvane',
    width: 1000,
    height: 700,
    icon: join(pageFolder, 'corvane.ico'),
    backgroundColor: '#141210',
    headless: true,
    backgroundThrottling: false,
    developerTools: false,
    pageHeapMegabytes: 256,
    pageProcesses: 2,
    pageFolder,
    page: 'index.html',
    bridge: noBridge,
  }
}
