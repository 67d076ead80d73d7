import type { AccountIdentity } from '../../shared/observation.ts'
import type { RosterReading } from '../../shared/snapshot/roster.ts'
import type { Shell } from '../../shell/platform.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservationStore } from '../observation/observation.ts'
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
  /** The identity gate. */
  authorize: (request: unknown) => AccountIdentity
  readRoster: (request: AccountIdentity) => Promise<RosterReading>
  /** The tags of the champions that an account's Live Arena draft may pick. */
  selectedTags: (accountId: number) => readonly number[]
  chooseFile: Shell['chooseFile']
  enginePath: string
  demo: boolean
}

/** Everything about gear squads, wired together. */
export function openSquadGear(options: SquadGearOptions) {
  const { durablePath, store, authorize, selectedTags, demo } = options
  const { clients } = store
  const root = durablePath('squad-gear')
  // A demo must not show the squads of real accounts.
  const catalog = new SquadGearStore(root, demo ? { roaming: root, local: root } : undefined)
  const areas = new SquadGearAreas(durablePath('squad-gear-areas'))
  const workflow = createSquadGearWorkflow({ ...options, catalog, areas })
  return {
    squadGearAccount: (accountId: unknown) => squadGearAccount(accountId, clients, authorize),
    syncStartupSquadGear: createStartupImports({ store, catalog, authorize, demo }),
    /** For whoever sends actions to the engine. */
    actionSquads: createActionSquads({ catalog, areas, selectedTags }),
    requests: squadGearRequests({ ...options, clients, catalog, areas, workflow }),
  }
}
