import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { SquadGearCatalog, SquadGearProvider } from '../../shared/squad-gear.ts'
import { writeDurably } from '../files/durable-file.ts'
import { deepFreeze, statKey } from '../files/file-cache.ts'
import { MAX_FILE, readJsonFile } from './source-files.ts'
import { numericId, object, rows } from './squad-rules.ts'

export interface AccountSquads extends SquadGearCatalog {
  /** The rows that made up each squad of a tool that has no ids for its squads, by the squad's source id. */
  identities: Readonly<Partial<Record<SquadGearProvider, Readonly<Record<string, readonly number[]>>>>>
}

/** Entries by account id. Each is judged when it is asked for: a damaged one stops its own account only. */
export type CatalogEntries = Readonly<Record<string, unknown>>

const VERSION = 1
const NONE: AccountSquads = { squads: [], sources: {}, identities: {} }

/** The one file that holds the squads of all accounts, kept parsed for as long as its fingerprint stays the same. */
export class CatalogFile {
  readonly #root: string
  readonly #path: string
  /** Null until it is read for the first time. */
  kept: { fingerprint: string | null; entries: CatalogEntries } | null = null

  constructor(root: string) {
    this.#root = root
    this.#path = join(root, 'squads.json')
  }

  read(): CatalogEntries {
    const fingerprint = statKey(this.#path)
    if (this.kept?.fingerprint === fingerprint) return this.kept.entries
    const entries = fingerprint === null ? {} : deepFreeze(this.#load())
    this.kept = { fingerprint, entries }
    return entries
  }

  /** Writes nothing that could not be read again. */
  write(entries: CatalogEntries): void {
    const text = JSON.stringify({ version: VERSION, accounts: entries })
    if (Buffer.byteLength(text) > MAX_FILE) throw new Error('The squad catalog would exceed 32 MiB.')
    writeDurably(this.#path, text, join(this.#root, `.squads-${randomUUID()}.tmp`))
    this.kept = { fingerprint: statKey(this.#path), entries }
  }

  #load(): CatalogEntries {
    const { version, accounts } = object(readJsonFile(this.#path))
    if (version !== VERSION) throw new Error('Unsupported squad catalog version.')
    return object(accounts)
  }
}

export function accountSquads(entries: CatalogEntries, accountId: number): AccountSquads {
  const key = String(numericId(accountId))
  return Object.hasOwn(entries, key) ? checked(entries[key]) : NONE
}

/** Answers the entry itself, unless it is damaged. */
export function checked(entry: unknown): AccountSquads {
  const { squads, sources, identities } = object(entry)
  rows(squads)
  object(sources)
  object(identities)
  return entry as AccountSquads
}
