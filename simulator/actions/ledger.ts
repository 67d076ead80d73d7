import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** The game's instants have more digits than a number holds; here they are text, and in the file numbers. */
const instantInFile = /("\w+":\s*)(\d{18})(?=\s*[,}])/g
const instantInText = /"(\d{18})"/g

/** A file of its own in which the engine remembers what it did for an account; others may change it between runs. */
export class Ledger<T> {
  readonly #file: string | null
  readonly #empty: T

  /** Without a file nothing is remembered. */
  constructor(file: string | null, empty: T) {
    this.#file = file
    this.#empty = empty
  }

  read(): T {
    if (!this.#file || !existsSync(this.#file)) return structuredClone(this.#empty)
    return JSON.parse(readFileSync(this.#file, 'utf8').replace(instantInFile, '$1"$2"'))
  }

  remove(): void {
    if (this.#file) rmSync(this.#file, { force: true })
  }

  change(update: (content: T) => void): void {
    if (!this.#file) return
    const content = this.read()
    update(content)
    mkdirSync(dirname(this.#file), { recursive: true })
    writeFileSync(`${this.#file}.tmp`, JSON.stringify(content).replace(instantInText, '$1'))
    renameSync(`${this.#file}.tmp`, this.#file)
  }
}
