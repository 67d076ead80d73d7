import { appendFileSync, renameSync, writeFileSync } from 'node:fs'

const MAX_BYTES = 32 * 1024 * 1024

/** What happened in the game, one JSON object on each line. */
export class GameLog {
  readonly #file: string
  #bytes = 0

  constructor(file: string) {
    this.#file = file
    writeFileSync(file, '')
  }

  write(event: string, facts: object): void {
    const line = `${JSON.stringify({ at: new Date().toISOString(), event, ...facts })}\n`
    if (this.#bytes + line.length > MAX_BYTES) {
      renameSync(this.#file, `${this.#file}.old`)
      this.#bytes = 0
    }
    this.#bytes += line.length
    appendFileSync(this.#file, line)
  }
}
