import { observationRequests } from '../observation/requests.ts'
import { galleryRequests, pictureRequests } from '../pictures/requests.ts'
import { areaSettingsRequests } from '../settings/area-requests.ts'
import { arenaRequests } from '../settings/arena-requests.ts'
import { campaignRequests } from '../settings/campaign-requests.ts'
import { copyRequests } from '../settings/copy-requests.ts'
import { gearSellRequests } from '../settings/gear-sell-requests.ts'
import { rewardRequests } from '../settings/reward-requests.ts'
import { routineSettingsRequests } from '../settings/routine-requests.ts'
import { statusRequests } from '../status/requests.ts'
import { MiniMode } from './mini-mode.ts'
import { actions, schedulePlaytimeRewardsCheck, scheduleQuestRewardsCheck } from './not-built-yet.ts'
import { updateRequests } from './packaged-updates.ts'
import { type Handlers, RequestServer } from './request-server.ts'
import type { Services } from './services.ts'

/** Who answers what the window may ask. Each group of requests stands beside the services that it asks. */
export function serveRequests(services: Services): RequestServer {
  const { mode, settings, squadGear, bindings, champions, chooseFile, announcePolicySaved: announce } = services
  const { demo } = mode
  const miniMode = new MiniMode()
  const handlers: Handlers = {
    setMiniMode: (sender, active) => miniMode.set(sender.window, active),
    ...updateRequests(services.updates),
    ...observationRequests({
      mode: demo ? 'demo' : 'live',
      store: services.store,
      tabs: services.tabs,
      scan: services.scan,
      tick: services.tick,
      termination: services.termination,
      championCatalog: champions,
      openFolder: folder => services.shell.openFolder(folder),
    }),
    ...routineSettingsRequests(settings, demo),
    ...campaignRequests({ store: settings.campaignTeam, teams: services.campaignTeams, championCatalog: champions }),
    ...arenaRequests(settings, announce),
    ...copyRequests(services.copies),
    ...rewardRequests(settings, { announce, scheduleQuestRewardsCheck, schedulePlaytimeRewardsCheck }),
    ...gearSellRequests(settings, { announce, chooseFile }),
    ...areaSettingsRequests(settings),
    ...statusRequests({
      demo,
      bindings,
      actions,
      exe: services.exe,
      demonLord: settings.demonLord,
      wakeRoutine: services.wakeRoutine,
    }),
    ...squadGear.requests,
    ...pictureRequests({ demo, profiles: services.profiles, portraits: services.portraits }),
    ...galleryRequests(services.artwork, chooseFile),
  }
  const server = new RequestServer({
    developerTools: mode.developerTools,
    authorizeDailyPolicy: services.authorize,
    squadGearAccount: squadGear.squadGearAccount,
    announcePolicySaved: announce,
    wakeRoutine: accountId => services.wakeRoutine(accountId),
  })
  server.registerAll(handlers)
  return server
}
