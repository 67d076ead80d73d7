import { runAcceptance } from './acceptance.ts'
import { openMainWindow } from './main-window.ts'
import type { RunMode } from './run-mode.ts'
import { type CoreOptions, openServices, type Services } from './services.ts'
import { runSmokeDriver } from './smoke-driver.ts'

/** Opens the window over the core's services, and starts and stops their loops in order. */
export class Core {
  readonly #shell: CoreOptions['shell']
  readonly #mode: RunMode
  readonly #services: Services

  constructor(options: CoreOptions) {
    this.#shell = options.shell
    this.#mode = options.mode
    this.#services = openServices(options)
  }

  start(): void {
    const { pictures, updates, clients, rewards } = this.#services
    this.#shell.serveScheme('corva-art', pictures.serve)
    this.openWindow()
    updates.startLater()
    clients.start()
    rewards.start()
  }

  openWindow(): void {
    const { handle, clients } = this.#services
    const { acceptanceScript, smoke, demo } = this.#mode
    const shell = this.#shell
    const window = openMainWindow(shell, this.#mode, handle)
    if (smoke) runSmokeDriver({ shell, window, demo, setDemoClientCount: clients.setDemoClientCount })
    else if (acceptanceScript !== null)
      runAcceptance({ shell, window, scriptPath: acceptanceScript, mode: demo ? 'demo' : 'live' })
  }

  stop(): void {
    for (const part of this.#services.parts) part.stop()
  }

  /** The last that happens, when the window is gone. */
  finish(): void {
    this.#services.finish()
  }
}
