import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** The game's instants have more digits than a number holds; here they are text, and in the file numbers. */
const instantInFile = /("\w+":\s*)(\d{18})(?=\s*[,}])/g
const instantInText = /"(\d{18})"/g

/** A file of its own in which the engine remembers what it did for an account; others may change it between runs. */
export class Ledger<T> {
  readonly #fileNow: () => string | null
  readonly #empty: T

  /** While there is no file, nothing is remembered. */
  constructor(fileNow: () => string | null, empty: T) {
    this.#fileNow = fileNow
    this.#empty = empty
  }

  read(): T {
    const file = this.#fileNow()
    if (!file || !existsSync(file)) return structuredClone(this.#empty)
    return JSON.parse(readFileSync(file, 'utf8').replace(instantInFile, '$1"$2"'))
  }

  remove(): void {
    const file = this.#fileNow()
    if (file) rmSync(file, { force: true })
  }

  change(update: (content: T) => void): void {
    const file = this.#fileNow()
    if (!file) return
    const content = this.read()
    update(content)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(`${file}.tmp`, JSON.stringify(content).replace(instantInText, '$1'))
    renameSync(`${file}.tmp`, file)
  }
}
