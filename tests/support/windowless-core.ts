import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openServices } from '../../app/core/host/services.ts'
import type { ArgsOf, Method, Pushes, ResultOf } from '../../app/shared/requests.ts'
import type { AppWindow, Shell } from '../../app/shell/platform.ts'

interface WindowlessOptions {
  /** Where it keeps its files; a new folder unless given. */
  profile?: string
  /** Fixture clients; without them the core plays what games it finds. */
  demo?: typeof import('../../app/core/observation/demo-fixtures.ts') | null
  pageUrl?: string
  onPush?: (name: keyof Pushes, payload: never) => void
}

/** The core’s own services, in a profile of their own and without a window: whoever asks them counts as its page. */
export class WindowlessCore {
  readonly profile: string
  readonly #services
  readonly #window: AppWindow

  constructor({ profile = newProfile(), demo = null, pageUrl = 'page', onPush = () => {} }: WindowlessOptions = {}) {
    this.profile = profile
    this.#window = { destroyed: false, pageUrl, push: onPush } as unknown as AppWindow
    const folders = {
      appData: profile,
      temp: profile,
      downloads: profile,
      home: profile,
      resources: profile,
      projectRoot: '.',
    }
    const shell = { folders, installed: true, version: '0.0.0', windows: [this.#window] } as unknown as Shell
    const mode = { demo: demo !== null, developerTools: false, smoke: false, acceptanceScript: null }
    this.#services = openServices({ shell, mode, profile, demo })
    this.#services.clients.start()
    this.#services.rewards.start()
  }

  async ask<M extends Method>(method: M, ...args: ArgsOf<M>): Promise<ResultOf<M>> {
    return (await this.handle(method, args)) as ResultOf<M>
  }

  handle(method: string, args: unknown[]): unknown {
    return this.#services.handle(method, args, { url: this.#window.pageUrl, pageId: '', window: this.#window })
  }

  stop(): void {
    for (const part of this.#services.parts) part.stop()
    this.#services.finish()
    // The last rows may still be on their way to the disk.
    rmSync(this.profile, { recursive: true, force: true, maxRetries: 10 })
  }
}

export function newProfile(): string {
  return mkdtempSync(join(tmpdir(), 'corvane-core-'))
}
