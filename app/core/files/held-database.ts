import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { messageOf } from '../../shared/message-of.ts'
import type { CodedMessage } from '../../shared/observation.ts'
import { moveDurably } from './durable-file.ts'
import { statKey } from './file-cache.ts'

export interface DatabaseRules {
  /** Opens the codes of the holds, such as "DAILY_POLICY". */
  code: string
  /** What the holds call the database, such as "policy". */
  name: string
  version: number
  /** Creates the tables of a new file. */
  schema: string
}

/** Answers a statement that is prepared once for as long as the database is open. */
export type Prepare = (sql: string) => StatementSync

const SETTINGS = 'PRAGMA synchronous = NORMAL; PRAGMA busy_timeout = 5000'

/**
 * A small SQLite database that is never repaired, upgraded or reset. After the first trouble it is held: every call says
 * why until the process ends, and the file stays as it is.
 */
export class HeldDatabase {
  readonly #rules: DatabaseRules
  readonly #statements = new Map<string, StatementSync>()
  #connection: DatabaseSync | null = null
  #error: CodedMessage | null = null

  /** Never throws: a file that cannot be used is held. */
  constructor(file: string, rules: DatabaseRules) {
    this.#rules = rules
    try {
      if (statKey(file) === null) createDatabase(file, rules)
      const version = versionOf(file)
      if (version === rules.version) {
        this.#connection = new DatabaseSync(file)
        this.#connection.exec(SETTINGS)
      } else {
        this.#hold(
          'UNSUPPORTED_VERSION',
          `The ${rules.name} database reports schema version ${version}; this build implements ${rules.version}. The file is held unchanged — update or remove it manually; it is never reset or overwritten.`,
        )
      }
    } catch (error) {
      this.#hold(
        'CORRUPT',
        `The ${rules.name} database at ${file} could not be opened (${messageOf(error)}); the file is held unchanged — repair or remove it manually; it is never reset or overwritten.`,
      )
    }
  }

  /** Why the database is held; null while it can be used. */
  get error(): CodedMessage | null {
    return this.#error
  }

  /** Throws when the database is held. */
  assertUsable(): void {
    this.#usable()
  }

  /** `doing` opens the sentence of a failure, such as "Reading the policy table". */
  read<R>(doing: string, work: (prepare: Prepare) => R): R {
    return this.#attempt(doing, work)
  }

  /** Does all of the work or, after a failure, nothing of it. */
  write(doing: string, work: (prepare: Prepare) => void): void {
    this.#attempt(doing, prepare => {
      prepare('PRAGMA journal_mode = WAL').get()
      prepare('BEGIN').run()
      work(prepare)
      prepare('COMMIT').run()
    })
  }

  close(): void {
    this.#statements.clear()
    this.#connection?.close()
    this.#connection = null
  }

  #attempt<R>(doing: string, work: (prepare: Prepare) => R): R {
    const connection = this.#usable()
    try {
      return work(sql => this.#prepared(connection, sql))
    } catch (error) {
      this.#hold('CORRUPT', `${doing} failed (${messageOf(error)}); the database is held unchanged.`)
      throw this.#failure()
    }
  }

  #usable(): DatabaseSync {
    if (!this.#connection && !this.#error) this.#hold('CORRUPT', `The ${this.#rules.name} database is not open.`)
    if (!this.#connection) throw this.#failure()
    return this.#connection
  }

  #prepared(connection: DatabaseSync, sql: string): StatementSync {
    const known = this.#statements.get(sql)
    if (known) return known
    const statement = connection.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }

  /** Closing the connection also takes back an open transaction. */
  #hold(kind: string, message: string): void {
    this.#error = { code: `${this.#rules.code}_DB_${kind}`, message }
    try {
      this.close()
    } catch {
      this.#connection = null
    }
  }

  #failure(): Error {
    return new Error(`${this.#error?.code}: ${this.#error?.message}`)
  }
}

/**
 * Builds a new file under another name and puts it in place when it is whole: a process killed meanwhile leaves nothing
 * that would be held from then on.
 */
function createDatabase(file: string, { schema, version }: DatabaseRules): void {
  const building = `${file}.new`
  mkdirSync(dirname(file), { recursive: true })
  rmSync(building, { force: true })
  removeLogs(building)
  const connection = new DatabaseSync(building)
  try {
    connection.exec(`PRAGMA journal_mode = WAL; BEGIN; ${schema}; PRAGMA user_version = ${version}; COMMIT`)
  } finally {
    connection.close()
  }
  // A log that outlived its database would be read into the new one.
  removeLogs(file)
  moveDurably(building, file)
}

function removeLogs(file: string): void {
  for (const suffix of ['-wal', '-shm', '-journal']) rmSync(file + suffix, { force: true })
}

/**
 * Looks without a right to write, because closing an ordinary connection can move rows from the log into the file. Only
 * a write that broke off under the older kind of journal has to be taken back before anything can be read.
 */
function versionOf(file: string): number {
  const connection = new DatabaseSync(file, { readOnly: !existsSync(`${file}-journal`) })
  try {
    return connection.prepare('PRAGMA user_version').get()?.user_version as number
  } finally {
    connection.close()
  }
}
