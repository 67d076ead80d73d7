import { createHash } from 'node:crypto'
import { type BigIntStats, lstatSync, mkdirSync, readFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { writeDurably } from '../files/durable-file.ts'
import { ParsedFile } from '../files/file-cache.ts'
import { checkedRecord, type LiveArenaRecord, sealed } from './session-record.ts'

const MAX_BYTES = 8 * 1024 * 1024

/** Where the records of the accounts are kept. Both are done when they return. */
export interface SessionRecords {
  read(accountId: number): LiveArenaRecord | null
  save(accountId: number, record: LiveArenaRecord): void
  /** Where the operator finds the record in the data folder. */
  fileOf(accountId: number): string
}

/** A file for each account, whose name does not tell the account. */
export class SessionFiles implements SessionRecords {
  readonly #folder: string
  readonly #files = new Map<number, ParsedFile<LiveArenaRecord>>()

  constructor(folder: string) {
    this.#folder = resolve(folder)
    if (lstatSync(this.#folder, { throwIfNoEntry: false })?.isDirectory() === false) throw new Error(NO_FOLDER)
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
  }

  read(accountId: number): LiveArenaRecord | null {
    return this.#of(accountId).read() ?? null
  }

  save(accountId: number, record: LiveArenaRecord): void {
    const content = sealed(record)
    if (Buffer.byteLength(content) > MAX_BYTES) throw new Error('Session file exceeds bound')
    // What could not be read again would end the account's matches for good.
    const checked = checkedRecord(JSON.parse(content), accountId)
    const file = this.#of(accountId)
    writeDurably(file.path, content)
    file.keep(checked)
  }

  fileOf(accountId: number): string {
    return `${basename(this.#folder)}/${basename(this.#of(accountId).path)}`
  }

  #of(accountId: number): ParsedFile<LiveArenaRecord> {
    const known = this.#files.get(accountId)
    if (known) return known
    const name = createHash('sha256').update(JSON.stringify(accountId)).digest('hex')
    const path = join(this.#folder, `${name}.session.json`)
    const load = () => checkedRecord(JSON.parse(readFileSync(path, 'utf8')), accountId)
    const file = new ParsedFile(path, load, { status: ownStatus })
    this.#files.set(accountId, file)
    return file
  }
}

const NO_FOLDER = 'Replay session directory must be a directory'

/** The status of the file itself, never of what a link leads to. */
function ownStatus(path: string): BigIntStats | null {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false }) ?? null
  if (status && (!status.isFile() || status.size > MAX_BYTES)) throw new Error('Invalid session file')
  return status
}
