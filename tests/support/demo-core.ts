import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { openServices } from '../../app/core/host/services.ts'
import * as demo from '../../app/core/observation/demo-fixtures.ts'
import type { ArgsOf, Method, Pushes, ResultOf } from '../../app/shared/requests.ts'
import type { AppWindow, Shell } from '../../app/shell/platform.ts'
import { type Answer, ORIGIN, push } from './window-page.ts'

/**
 * The core’s own services in demo mode, for a page in a browser: what an editor saves goes into real stores. `answers`
 * speak in their place.
 */
export class DemoCore {
  readonly asked: [method: string, ...args: unknown[]][] = []
  readonly answers: Record<string, Answer> = {}
  readonly #profile = mkdtempSync(join(tmpdir(), 'corvane-editors-'))
  readonly #services
  readonly #window
  /** Hears what the core announces. */
  page: Page | undefined

  constructor() {
    const pushed = (name: string, payload: unknown) => {
      if (this.page && !this.page.isClosed()) void push(this.page, name as keyof Pushes, payload as never)
    }
    this.#window = { destroyed: false, pageUrl: `${ORIGIN}index.html`, push: pushed } as unknown as AppWindow
    const folder = this.#profile
    const folders = {
      appData: folder,
      temp: folder,
      downloads: folder,
      home: folder,
      resources: folder,
      projectRoot: '.',
    }
    const shell = { folders, installed: true, version: '0.0.0', windows: [this.#window] } as unknown as Shell
    const mode = { demo: true, developerTools: false, smoke: false, acceptanceScript: null }
    this.#services = openServices({ shell, mode, profile: folder, demo })
    this.#services.clients.start()
  }

  answer(method: string, args: never[]): unknown {
    this.asked.push([method, ...args])
    const answer = this.answers[method]
    return answer ? answer(...args) : this.#handle(method, args)
  }

  /** Asks as another view of the window would. */
  async ask<M extends Method>(method: M, ...args: ArgsOf<M>): Promise<ResultOf<M>> {
    return (await this.#handle(method, args)) as ResultOf<M>
  }

  #handle(method: string, args: unknown[]): unknown {
    return this.#services.handle(method, args, { url: this.#window.pageUrl, pageId: '', window: this.#window })
  }

  stop(): void {
    for (const part of this.#services.parts) part.stop()
    rmSync(this.#profile, { recursive: true, force: true })
  }
}
