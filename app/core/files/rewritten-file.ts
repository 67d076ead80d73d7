import { type PathLike, rmSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { writeDurably, writeDurablyAsync } from './durable-file.ts'

/**
 * One file that is replaced whole, again and again, while the core goes on. The disk never goes back to an older
 * content, whichever write is done first.
 */
export class RewrittenFile {
  readonly path: string
  readonly #content: () => string | Uint8Array
  #changes = 0
  /** Up to which change the disk has it. */
  #stored = 0
  #work: Promise<void> | null = null
  /** What is just taking the file's place. */
  #coming: PathLike | null = null

  /** `content` is asked for whenever it is written. */
  constructor(path: string, content: () => string | Uint8Array) {
    this.path = path
    this.#content = content
  }

  get isStored(): boolean {
    return this.#stored === this.#changes
  }

  /** Its content is newer than what the disk has. */
  change(): void {
    this.#changes++
  }

  /** Comes when a power cut takes back nothing that changed until now. Whoever asks meanwhile shares the work. */
  async store(): Promise<void> {
    const wanted = this.#changes
    while (this.#stored < wanted) {
      this.#work ??= this.#replace().finally(() => {
        this.#work = null
      })
      await this.#work
    }
  }

  /** The same, before the call returns. */
  storeNow(): void {
    // Without it, nothing older can come afterwards.
    if (this.#coming) rmSync(this.#coming, { force: true, recursive: true, maxRetries: 5, retryDelay: 10 })
    writeDurably(this.path, this.#content())
    this.#stored = this.#changes
  }

  async #replace(): Promise<void> {
    const change = this.#changes
    const isOld = () => this.#stored >= change
    await writeDurablyAsync(this.path, this.#content(), async (from, to) => {
      if (isOld()) return rm(from)
      this.#coming = from
      try {
        await rename(from, to)
      } catch (error) {
        if (!isOld()) throw error
      } finally {
        this.#coming = null
      }
    })
    this.#stored = Math.max(this.#stored, change)
  }
}
