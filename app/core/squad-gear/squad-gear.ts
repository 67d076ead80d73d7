import type { AccountIdentity } from '../../shared/observation.ts'
import type { Shell } from '../../shell/platform.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservationStore } from '../observation/observation.ts'
import type { Settings } from '../settings/settings.ts'
import { createActionSquads } from './action-squads.ts'
import { squadGearAccount } from './observed-account.ts'
import { squadGearRequests } from './requests.ts'
import { SquadGearAreas } from './squad-gear-areas.ts'
import { SquadGearStore } from './squad-gear-catalog.ts'
import { createSquadGearWorkflow } from './squad-gear-workflow.ts'
import { createStartupImports } from './startup-imports.ts'

interface SquadGearOptions {
  durablePath: (name: string) => string
  store: ObservationStore
  bindings: ClientBindings
  settings: Pick<Settings, 'campaignTeams' | 'liveArena'>
  chooseFile: Shell['chooseFile']
  exe: string
  demo: boolean
}

/** Everything about gear squads, wired together. */
export function openSquadGear(options: SquadGearOptions) {
  const { durablePath, store, bindings, settings, demo } = options
  const { clients } = store
  const root = durablePath('squad-gear')
  // A demo must not show the squads of real accounts.
  const catalog = new SquadGearStore(root, demo ? { roaming: root, local: root } : undefined)
  const areas = new SquadGearAreas(durablePath('squad-gear-areas'))
  /** Those of the champions that the account's Live Arena draft may pick. */
  const selectedTags = (accountId: number) => settings.liveArena.settings(accountId).selectedTags
  const readRoster = async (request: AccountIdentity) => (await settings.campaignTeams.read(request)).roster
  const workflow = createSquadGearWorkflow({ ...options, readRoster, selectedTags, catalog, areas })
  return {
    squadGearAccount: (accountId: unknown) => squadGearAccount(accountId, bindings),
    syncStartupSquadGear: createStartupImports({ ...options, catalog }),
    /** For whoever sends actions to the engine. */
    actionSquads: createActionSquads({ catalog, areas, selectedTags }),
    requests: squadGearRequests({ ...options, clients, catalog, areas, workflow }),
    stop() {},
  }
}
