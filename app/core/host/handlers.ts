import { observationRequests } from '../observation/requests.ts'
import { MiniMode } from './mini-mode.ts'
import { updateRequests } from './packaged-updates.ts'
import { type Handlers, RequestServer } from './request-server.ts'
import type { Services } from './services.ts'

/** Who answers what the window may ask. Each group of requests stands beside the services that it asks. */
export function serveRequests(services: Services): RequestServer {
  const { mode, settings, squadGear, pictures, status } = services
  const miniMode = new MiniMode()
  const handlers: Handlers = {
    setMiniMode: (sender, active) => miniMode.set(sender.window, active),
    ...updateRequests(services.updates),
    ...observationRequests({
      mode: mode.demo ? 'demo' : 'live',
      store: services.store,
      tabs: services.tabs,
      scan: services.scan,
      tick: services.tick,
      termination: services.termination,
      championCatalog: services.champions,
      openFolder: folder => services.shell.openFolder(folder),
    }),
    ...settings.requests,
    ...squadGear.requests,
    ...pictures.requests,
    ...status.requests,
  }
  const server = new RequestServer({
    developerTools: mode.developerTools,
    authorizeDailyPolicy: services.authorize,
    squadGearAccount: squadGear.squadGearAccount,
    announcePolicySaved: services.announcePolicySaved,
    wakeRoutine: accountId => services.wakeRoutine(accountId),
  })
  server.registerAll(handlers)
  return server
}
