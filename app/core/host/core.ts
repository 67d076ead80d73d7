import { runAcceptance } from './acceptance.ts'
import { serveRequests } from './handlers.ts'
import { openMainWindow } from './main-window.ts'
import { actions, runRewardChecks } from './not-built-yet.ts'
import type { RequestServer } from './request-server.ts'
import { buildServices, type CoreOptions, type Services } from './services.ts'
import { runSmokeDriver } from './smoke-driver.ts'

const REWARD_CHECK_INTERVAL_MS = 20_000

/** Opens the window over the core's services, and starts and stops their loops in order. */
export class Core {
  readonly #services: Services
  readonly #requests: RequestServer
  #rewardTimer: NodeJS.Timeout | undefined

  constructor(options: CoreOptions) {
    this.#services = buildServices(options)
    this.#requests = serveRequests(this.#services)
  }

  start(): void {
    const { shell, mode, pictures, updates, scan, tick } = this.#services
    shell.serveScheme('corva-art', pictures.serve)
    this.openWindow()
    updates.startLater()
    if (!mode.demo) scan.start()
    tick.start()
    runRewardChecks()
    this.#rewardTimer = setInterval(runRewardChecks, REWARD_CHECK_INTERVAL_MS)
  }

  openWindow(): void {
    const { shell, mode, tick } = this.#services
    const { acceptanceScript, smoke, demo } = mode
    const window = openMainWindow(shell, mode, this.#requests.handle)
    if (smoke) runSmokeDriver({ shell, window, demo, setDemoClientCount: count => tick.setDemoClientCount(count) })
    else if (acceptanceScript !== null)
      runAcceptance({ shell, window, scriptPath: acceptanceScript, mode: demo ? 'demo' : 'live' })
  }

  stop(): void {
    const { settings, squadGear, pictures, status, mode, store, updates, scan, tick, attachChecks, tabs } =
      this.#services
    updates.stop()
    actions.stop()
    actions.stopAllHosts()
    for (const part of [status, pictures, squadGear, settings]) part.stop()
    scan.stop()
    tick.stop()
    clearInterval(this.#rewardTimer)
    attachChecks?.stop()
    store.setRecording(false, mode.demo ? 'demo' : 'live')
    tabs.reapAllChildren()
  }
}
