import { isRecord } from '../../shared/shape.ts'
import { GrowingLines } from '../files/growing-lines.ts'
import { AccountFiles } from './account-files.ts'

export interface HistoryRules<Row> {
  /** Names a row: a later line with the same value takes the place of the earlier one. */
  key: keyof Row
  /** What is said of a line that is no record of the account. */
  mismatch: string
}

/** What the engine did for each account, one JSON record a line in "<accountId>.jsonl", oldest first. */
export class EngineHistory<Row extends { accountId: number }> {
  readonly #files: AccountFiles<readonly Row[]>

  constructor(root: string, rules: HistoryRules<Row>) {
    this.#files = new AccountFiles(root, '.jsonl', (path, id) => new HistoryReader(path, id, rules).read)
  }

  rows(accountId: number): readonly Row[] {
    return this.#files.of(accountId).read() ?? []
  }
}

/** Rows of one account, kept while the file grows. */
class HistoryReader<Row extends { accountId: number }> {
  readonly #path: string
  readonly #accountId: number
  readonly #rules: HistoryRules<Row>
  #lines: GrowingLines
  readonly #rows = new Map<unknown, Row>()

  constructor(path: string, accountId: number, rules: HistoryRules<Row>) {
    this.#path = path
    this.#accountId = accountId
    this.#rules = rules
    this.#lines = new GrowingLines(path)
  }

  readonly read = (): Row[] => {
    try {
      this.#readOn()
      return [...this.#rows.values()]
    } catch (error) {
      // The next read has to meet the faulty line again, even when more came after it.
      this.#lines = new GrowingLines(this.#path)
      throw error
    }
  }

  #readOn(): void {
    const { anew, lines } = this.#lines.read()
    if (anew) this.#rows.clear()
    const last = lines.pop()
    for (const line of lines) this.#take(JSON.parse(line))
    if (last !== undefined && isWhole(last)) this.#take(JSON.parse(last))
  }

  #take(row: unknown): void {
    if (!isRecord(row) || row.accountId !== this.#accountId) throw new Error(this.#rules.mismatch)
    this.#rows.set(row[this.#rules.key as string], row as unknown as Row)
  }
}

/** The engine may be writing the last line at this moment. */
function isWhole(line: string): boolean {
  try {
    JSON.parse(line)
    return true
  } catch {
    return false
  }
}
