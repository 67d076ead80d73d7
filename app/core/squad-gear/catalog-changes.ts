import { randomUUID } from 'node:crypto'
import { resolve } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import { type GearSquad, SQUAD_GEAR_PROVIDERS, type SquadGearProvider } from '../../shared/squad-gear.ts'
import { type AccountSquads, accountSquads, type CatalogFile, checked } from './catalog-file.ts'
import { readGestal } from './read-gestal.ts'
import { readRslHelper } from './read-rsl-helper.ts'
import { readXtender } from './read-xtender.ts'
import { findDefault, isFile, SquadGearSourceMissing, type ToolLocations } from './source-files.ts'
import { assertDistinct, type ImportedSquad, object, squadMember, squadMembers, squadText } from './squad-rules.ts'

/** Whose squads are imported, under both names that the tools know for an account. */
export interface ImportTarget {
  accountId: number
  helperAccountKey: string | null
}

export interface SweepOutcome {
  issues: Partial<Record<SquadGearProvider, string>>
  /** Providers whose file is not where it is expected. */
  missingSources: SquadGearProvider[]
}

const readers: Record<SquadGearProvider, (path: string, accountId: number) => ImportedSquad[]> = {
  xtender: readXtender,
  gestal: readGestal,
  'rsl-helper': readRslHelper,
}

/** Everything that changes the catalog. A change that fails leaves the file as it was. */
export class CatalogChanges {
  readonly #file: CatalogFile
  readonly #locations: ToolLocations

  constructor(file: CatalogFile, locations: ToolLocations) {
    this.#file = file
    this.#locations = locations
  }

  /** Imports what is not linked yet or has moved; with `refresh` every provider. */
  syncImports(target: ImportTarget, refresh: boolean): SweepOutcome {
    const outcome: SweepOutcome = { issues: {}, missingSources: [] }
    const { sources } = this.#squadsOf(target.accountId)
    for (const source of SQUAD_GEAR_PROVIDERS) {
      try {
        const link = sources[source]
        if (refresh || !link || !isFile(link.path)) this.sync(target, source, null)
      } catch (error) {
        outcome.issues[source] = messageOf(error)
        if (error instanceof SquadGearSourceMissing) outcome.missingSources.push(source)
      }
    }
    return outcome
  }

  /** Replaces the provider's squads by what its file holds now. */
  sync(target: ImportTarget, source: SquadGearProvider, sourcePath: string | null): void {
    const { accountId } = target
    const before = this.#squadsOf(accountId)
    const path = sourcePath === null ? this.#locate(target, source, before) : resolve(squadText(sourcePath))
    if (!isFile(path)) throw new Error('Source file is missing.')
    const imported = readers[source](path, accountId)
    assertDistinct(
      imported.map(squad => squad.sourceId),
      'Duplicate source squad ID.',
    )
    // What the operator chose by hand is taken as it is; that also ends a refusal that holds for good, which a deleted
    // team leaves when a new one got its rows.
    if (sourcePath === null) assertNoRename(before.identities[source] ?? {}, imported)
    this.#replace(accountId, {
      squads: [...before.squads.filter(squad => squad.source !== source), ...recognised(before, source, imported)],
      sources: { ...before.sources, [source]: { path, syncedAt: new Date().toISOString() } },
      identities: { ...before.identities, [source]: rowIdsOf(imported) },
    })
  }

  /** Adds gear that was captured from the game. */
  saveSnapshot(accountId: number, snapshot: unknown): void {
    const { area, name, members: gear } = object(snapshot)
    const members = squadMembers(gear, row => {
      const { heroId, artifactIds } = object(row)
      return squadMember(heroId, artifactIds)
    })
    assertDistinct(
      members.flatMap(member => member.artifactIds),
      'Duplicate artifact ID.',
    )
    const squad: GearSquad = {
      id: randomUUID(),
      name: squadText(name),
      source: 'native',
      sourceId: null,
      category: [],
      area: squadText(area),
      members,
    }
    const before = this.#squadsOf(accountId)
    this.#replace(accountId, { ...before, squads: [...before.squads, squad] })
  }

  #squadsOf(accountId: number): AccountSquads {
    return accountSquads(this.#file.read(), accountId)
  }

  #replace(accountId: number, entry: AccountSquads): void {
    this.#file.write({ ...this.#file.read(), [accountId]: checked(entry) })
  }

  /** The linked file while it is there, else the one that the tool keeps by default. */
  #locate({ accountId, helperAccountKey }: ImportTarget, source: SquadGearProvider, before: AccountSquads): string {
    const link = before.sources[source]
    if (link && isFile(link.path)) return link.path
    try {
      return findDefault(source, accountId, helperAccountKey, this.#locations)
    } catch (error) {
      if (!link) throw error
      const Kind = error instanceof SquadGearSourceMissing ? SquadGearSourceMissing : Error
      throw new Kind(`Saved source file is missing. ${messageOf(error)}`, { cause: error })
    }
  }
}

/** Areas name squads by their ids, so a squad that is still the same in its tool keeps its id. */
function recognised({ squads }: AccountSquads, source: SquadGearProvider, imported: ImportedSquad[]): GearSquad[] {
  const known = squads.filter(squad => squad.source === source).reverse()
  const ids = new Map(known.map(squad => [squad.sourceId, squad.id]))
  return imported.map(({ sourceId, name, category, members }) => ({
    id: ids.get(sourceId) ?? randomUUID(),
    name,
    source,
    sourceId,
    category,
    area: null,
    members,
  }))
}

/** A squad that is known by its name alone would lose its id with a new name, and its areas would lose their gear. */
function assertNoRename(before: Readonly<Record<string, readonly number[]>>, imported: ImportedSquad[]): void {
  const names = new Set(imported.map(squad => squad.sourceId))
  const lost = Object.entries(before).filter(([name]) => !names.has(name))
  const lostRows = new Set(lost.flatMap(([, rowIds]) => rowIds))
  const added = imported.filter(squad => !Object.hasOwn(before, squad.sourceId))
  if (added.some(squad => squad.rowIds?.some(id => lostRows.has(id))))
    throw new Error('Ambiguous RSL Helper team rename; sync refused.')
}

function rowIdsOf(imported: ImportedSquad[]): Record<string, number[]> {
  return Object.fromEntries(imported.flatMap(({ sourceId, rowIds }) => (rowIds ? [[sourceId, rowIds]] : [])))
}
