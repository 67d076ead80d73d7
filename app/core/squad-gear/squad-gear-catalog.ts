import type { SquadGearCatalog, SquadGearProvider } from '../../shared/squad-gear.ts'
import type { ImportTarget, SweepOutcome } from './catalog-changes.ts'
import { accountSquads, CatalogFile } from './catalog-file.ts'
import { CatalogThread } from './catalog-thread.ts'
import { pickerFolder, type ToolLocations } from './source-files.ts'

interface SquadSyncResult extends SweepOutcome {
  catalog: SquadGearCatalog
}

/**
 * The gear squads of every account, imported from the outside tools or captured from the game. What it answers is
 * frozen and shared inside the core.
 */
export class SquadGearStore {
  readonly #locations: ToolLocations
  readonly #file: CatalogFile
  readonly #thread: CatalogThread

  constructor(
    root: string,
    locations: ToolLocations = { roaming: process.env.APPDATA, local: process.env.LOCALAPPDATA },
  ) {
    this.#locations = locations
    this.#file = new CatalogFile(root)
    this.#thread = new CatalogThread(this.#file, { root, locations })
  }

  /** While a change is under way, what was known before holds. */
  get(accountId: number): SquadGearCatalog {
    const known = this.#thread.isBusy ? this.#file.kept?.entries : undefined
    const { squads, sources } = accountSquads(known ?? this.#file.read(), accountId)
    return { squads, sources }
  }

  /** Imports the providers that are not linked yet or whose file has moved; with `refresh` all of them. */
  async syncImports(target: ImportTarget, refresh: boolean): Promise<SquadSyncResult> {
    const outcome = await this.#thread.run('syncImports', target, refresh)
    return { ...outcome, catalog: this.get(target.accountId) }
  }

  /** Imports one provider from the given file, or from where it was found last or is kept by default. */
  async sync(target: ImportTarget, source: SquadGearProvider, path: string | null): Promise<SquadGearCatalog> {
    await this.#thread.run('sync', target, source, path)
    return this.get(target.accountId)
  }

  /** Adds gear that was captured from the game. */
  async saveSnapshot(accountId: number, snapshot: unknown): Promise<SquadGearCatalog> {
    await this.#thread.run('saveSnapshot', accountId, snapshot)
    return this.get(accountId)
  }

  /** Where a dialog for the provider's file starts. */
  pickerFolder(source: SquadGearProvider): string | null {
    return pickerFolder(source, this.#locations)
  }
}
