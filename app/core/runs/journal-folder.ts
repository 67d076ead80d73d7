import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { ActionRun } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import { isRecord } from '../../shared/shape.ts'
import { writeDurably } from '../files/durable-file.ts'
import { renamePatiently } from '../files/patient-rename.ts'

/** A longer file takes no further rows: each change writes a file whole, and the core stands still meanwhile. */
const FULL_LENGTH = 1024 * 1024

/** "<account>.json" takes the new rows; when it is full it becomes "<account>.<n>.json", and a new one begins. */
const nameForm = /^(\d+|unknown)(?:\.(\d+))?\.json$/

interface JournalFile {
  path: string
  rows: ActionRun[]
  /** As the disk has them: only a row that changed is turned into text again. */
  texts: Map<ActionRun, Buffer>
  /** Of its text. */
  length: number
  /** Its rows are newer than what the disk holds. */
  isChanged: boolean
}

/** The rows of each account, in files that are small enough to be written whole at any time. */
export class JournalFolder {
  readonly #dir: string
  readonly #fileOf = new Map<ActionRun, JournalFile>()
  /** The files that take new rows, by their paths. */
  readonly #newest = new Map<string, JournalFile>()
  /** The ids in each file of the archive that was opened. */
  readonly #archives = new Map<string, Set<string>>()

  constructor(dir: string) {
    this.#dir = dir
    mkdirSync(dir, { recursive: true })
  }

  /**
   * All rows, those of an account in their order. What is no row, or has the id of an earlier one, is left out.
   * `legacyFile` is a single file for all accounts, whose rows join the others.
   */
  load(legacyFile: string): ActionRun[] {
    const ids = new Set<unknown>()
    const isNewRow = (row: unknown): row is ActionRun =>
      isRecord(row) && typeof row.id === 'string' && !ids.has(row.id) && Boolean(ids.add(row.id))
    for (const path of pathsIn(this.#dir)) {
      const rows = rowsIn(path)
      const file = this.#hold(path, rows.filter(isNewRow))
      file.isChanged = file.rows.length < rows.length
    }
    for (const run of rowsIn(legacyFile).filter(isNewRow)) {
      const file = this.#newestFor(run)
      file.rows.push(run)
      file.length += lengthOf(run)
      file.isChanged = true
      this.#fileOf.set(run, file)
    }
    for (const file of this.#newest.values()) if (file.length > 2 * FULL_LENGTH) this.#divide(file)
    return [...this.#fileOf.keys()]
  }

  /** Puts a row behind the others of its account and on the disk. When that fails, it is in neither place. */
  add(run: ActionRun): void {
    let file = this.#newestFor(run)
    if (file.length > FULL_LENGTH) {
      this.#newest.delete(file.path)
      file.path = makeRoom(file.path)
      file.texts.clear()
      file = this.#newestFor(run)
    }
    save(file, [...file.rows, run])
    this.#fileOf.set(run, file)
  }

  /** Notes that a row is newer than what the disk holds of it; false when there is no such row. */
  change(run: ActionRun): boolean {
    const file = this.#fileOf.get(run)
    if (!file) return false
    file.texts.delete(run)
    file.isChanged = true
    return true
  }

  write(run: ActionRun): void {
    const file = this.#fileOf.get(run)
    if (file) save(file)
  }

  /** Writes every row that is newer than what the disk holds; a file that fails keeps no other from it. */
  writeChanged(): void {
    const failures: unknown[] = []
    for (const file of new Set(this.#fileOf.values())) {
      try {
        if (file.isChanged) save(file)
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  /** The rows of each file by themselves. */
  byFile(runs: ActionRun[]): Iterable<ActionRun[]> {
    return Map.groupBy(runs, run => this.#fileOf.get(run)).values()
  }

  remove(runs: ActionRun[]): void {
    for (const [file, removed] of Map.groupBy(runs, run => this.#fileOf.get(run))) {
      if (!file) continue
      for (const run of removed) {
        this.#fileOf.delete(run)
        file.texts.delete(run)
      }
      file.rows = file.rows.filter(run => !removed.includes(run))
      file.isChanged = true
      save(file)
    }
  }

  /** Copies rows to the archive of a day. Some may be there already, from a move that broke off. */
  archive(day: string, runs: ActionRun[]): void {
    for (const [path, moved] of Map.groupBy(runs, run => pathOf(join(this.#dir, 'archive', day), run))) {
      const archived = this.#archives.get(path) ?? new Set(rowsIn(path).map(row => (row as ActionRun).id))
      this.#archives.set(path, archived)
      const missing = moved.filter(run => !archived.has(run.id))
      const list = bytesIn(path)
      let rows = list.subarray(list.indexOf('[') + 1, list.lastIndexOf(']'))
      if (rows.length > FULL_LENGTH) {
        makeRoom(path)
        rows = Buffer.alloc(0)
      }
      writeDurably(path, listOf([rows, ...missing.map(bytesOf)]))
      for (const run of missing) archived.add(run.id)
    }
  }

  #newestFor(run: ActionRun): JournalFile {
    const path = pathOf(this.#dir, run)
    return this.#newest.get(path) ?? this.#hold(path, [])
  }

  #hold(path: string, rows: ActionRun[]): JournalFile {
    const length = rows.reduce((sum, run) => sum + lengthOf(run), 0)
    const file = { path, rows, texts: new Map(), length, isChanged: false }
    for (const run of rows) this.#fileOf.set(run, file)
    if (!isEarlier(path)) this.#newest.set(path, file)
    return file
  }

  /** Spreads the rows of a file that is too long over several. Until the last is written, some are there twice. */
  #divide(file: JournalFile): void {
    const groups: ActionRun[][] = [[]]
    let length = 0
    for (const run of file.rows) {
      if (length > FULL_LENGTH) {
        groups.push([])
        length = 0
      }
      groups.at(-1)?.push(run)
      length += lengthOf(run)
    }
    const newest = groups.pop() ?? []
    for (const rows of groups) {
      const earlier = this.#hold(earlierPath(file.path), rows)
      save(earlier)
      earlier.texts.clear()
    }
    save(file, newest)
  }
}

/** About as long as its text: nearly all of a long row is output. */
function lengthOf({ output }: ActionRun): number {
  return 1000 + (output?.length ?? 0)
}

function save(file: JournalFile, rows = file.rows): void {
  if (rows.length === 0 && isEarlier(file.path)) rmSync(file.path, { force: true })
  else {
    const list = listOf(rows.map(run => textOf(run, file)))
    writeDurably(file.path, list)
    file.length = list.length
  }
  file.rows = rows
  file.isChanged = false
}

function textOf(run: ActionRun, { texts }: JournalFile): Buffer {
  const text = texts.get(run) ?? bytesOf(run)
  texts.set(run, text)
  return text
}

function bytesOf(run: ActionRun): Buffer {
  return Buffer.from(JSON.stringify(run))
}

const [OPEN, COMMA, CLOSE] = [Buffer.from('['), Buffer.from(','), Buffer.from(']')]

/** Put together as bytes: texts of this length would be copied several times on their way to the disk. */
function listOf(rows: Buffer[]): Buffer {
  const parts = rows.filter(row => row.length > 0).flatMap(row => [COMMA, row])
  return Buffer.concat([OPEN, ...parts.slice(1), CLOSE])
}

function rowsIn(path: string): unknown[] {
  try {
    const rows: unknown = JSON.parse(bytesIn(path).toString())
    if (Array.isArray(rows)) return rows
  } catch (error) {
    throw new Error(`Invalid action journal. ${path}: ${messageOf(error)}`, { cause: error })
  }
  throw new Error(`Invalid action journal. ${path}: It holds no list.`)
}

function bytesIn(path: string): Buffer {
  try {
    return readFileSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return Buffer.from('[]')
    throw error
  }
}

function pathOf(folder: string, { accountId }: ActionRun): string {
  return join(folder, `${Number.isSafeInteger(accountId) && accountId > 0 ? accountId : 'unknown'}.json`)
}

/** For each account the earlier files first, in the order in which they were filled. */
function pathsIn(folder: string): string[] {
  const names = readdirSync(folder).filter(name => nameForm.test(name))
  return names.sort((a, b) => numberOf(a) - numberOf(b)).map(name => join(folder, name))
}

/** Gives a full file the name of an earlier one. */
function makeRoom(path: string): string {
  const earlier = earlierPath(path)
  renamePatiently(path, earlier)
  return earlier
}

function earlierPath(path: string): string {
  const stem = basename(path, '.json')
  const numbers = readdirSync(dirname(path))
    .filter(name => isEarlier(name) && name.startsWith(`${stem}.`))
    .map(numberOf)
  return join(dirname(path), `${stem}.${Math.max(0, ...numbers) + 1}.json`)
}

function isEarlier(path: string): boolean {
  return Number.isFinite(numberOf(basename(path)))
}

function numberOf(name: string): number {
  const [, , number] = nameForm.exec(name) ?? []
  return number === undefined ? Number.POSITIVE_INFINITY : Number(number)
}
