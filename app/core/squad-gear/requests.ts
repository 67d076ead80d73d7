import type { AccountIdentity } from '../../shared/observation.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import {
  SQUAD_GEAR_PROVIDERS,
  type SquadGearCatalog,
  type SquadGearImports,
  type SquadGearProvider,
  type SquadGearSelection,
} from '../../shared/squad-gear.ts'
import type { AppWindow, Sender, Shell } from '../../shell/platform.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { findSquad } from './battle-squads.ts'
import { squadGearFileNames } from './source-files.ts'
import { type SquadGearAreas, validateArea, validateSelection } from './squad-gear-areas.ts'
import type { SquadGearStore } from './squad-gear-catalog.ts'
import type { SquadGearWorkflow } from './squad-gear-workflow.ts'

interface SquadGearRequestServices {
  clients: ReadonlyMap<number, ObservedClient>
  bindings: ClientBindings
  catalog: SquadGearStore
  areas: SquadGearAreas
  workflow: SquadGearWorkflow
  chooseFile: Shell['chooseFile']
  demo: boolean
}

const MAX_NAME = 80
const helperFiles = { name: 'RSL Helper database', extensions: ['db'] }
const catalogFiles = { name: 'Gear squad catalog', extensions: ['json'] }

/** The window's requests about gear squads and the areas that use them. */
export function squadGearRequests(services: SquadGearRequestServices) {
  const { clients, bindings, catalog, areas, workflow, chooseFile, demo } = services
  /** An admitted request names the account that its client shows. */
  const shownBy = ({ pid }: AccountIdentity) => accountOf(clients.get(pid)?.result ?? null) as SnapshotAccount

  function chooseSquadGearFile(
    owner: AppWindow,
    source: SquadGearProvider,
    { AccountId, DisplayName, RslHelperAccountKey }: SnapshotAccount,
  ): Promise<string | null> {
    const title = `Select ${squadGearFileNames(RslHelperAccountKey)[source]} for ${DisplayName || `account ${AccountId}`}`
    const filter = source === 'rsl-helper' ? helperFiles : catalogFiles
    const startFolder = catalog.pickerFolder(source) ?? undefined
    return chooseFile({ title, filter, startFolder }, owner.destroyed ? null : owner)
  }

  return {
    getSquadGear: ({ accountId }: AccountIdentity): SquadGearCatalog => catalog.get(accountId),

    async getSquadGearImports(identity: AccountIdentity, refresh: boolean): Promise<SquadGearImports> {
      if (typeof refresh !== 'boolean') throw new Error('Invalid squad gear import request.')
      const { AccountId: accountId, RslHelperAccountKey: helperAccountKey } = shownBy(identity)
      const { catalog: squads, issues } = await catalog.syncImports({ accountId, helperAccountKey }, refresh)
      return { catalog: squads, issues, expectedFiles: squadGearFileNames(helperAccountKey) }
    },

    async syncSquadGear(
      { window }: Sender,
      identity: AccountIdentity,
      source: SquadGearProvider,
      choosesFile: boolean,
    ): Promise<SquadGearCatalog | null> {
      if (!SQUAD_GEAR_PROVIDERS.includes(source) || typeof choosesFile !== 'boolean')
        throw new Error('Invalid squad gear import request.')
      const account = shownBy(identity)
      const target = { accountId: account.AccountId, helperAccountKey: account.RslHelperAccountKey }
      if (!choosesFile) return catalog.sync(target, source, null)
      if (demo) throw new Error('File selection is available in the live workspace.')
      const path = await chooseSquadGearFile(window, source, account)
      if (path === null) return null
      bindings.admit(identity)
      return catalog.sync(target, source, path)
    },

    getSquadGearArea: (identity: AccountIdentity, area: string) => workflow.area(identity, validateArea(area)),

    saveSquadGearArea({ accountId }: AccountIdentity, area: string, value: SquadGearSelection): SquadGearSelection {
      const selection = validateSelection(value, validateArea(area))
      if (selection.squadId !== null && !findSquad(catalog.get(accountId), area, selection.squadId))
        throw new Error('The selected squad is unavailable in this area.')
      return areas.save(accountId, area, selection)
    },

    validateSquadGear: (identity: AccountIdentity, area: string, selection: SquadGearSelection) =>
      workflow.validate(identity, area, validateSelection(selection, validateArea(area))),

    captureSquadGear(identity: AccountIdentity, area: string, name: string, selection: SquadGearSelection) {
      validateArea(area)
      if (typeof name !== 'string' || name.length > MAX_NAME || name.trim() === '')
        throw new Error('Enter a snapshot name.')
      return workflow.capture(identity, area, name.trim(), validateSelection(selection, area))
    },
  }
}
