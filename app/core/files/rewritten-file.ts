import { type PathLike, rmSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { writeDurably, writeDurablyAsync } from './durable-file.ts'

/** The next command of an account mostly follows within this time. */
const SOON_MS = 2000

/**
 * One file that is replaced whole, again and again, while the core goes on. The disk never goes back to an older
 * content, whichever write is done first. What could not be written is tried again until it is there.
 */
export class RewrittenFile {
  readonly path: string
  /** Why the disk does not have what somebody waited for; null as soon as it has. */
  failure: unknown = null
  readonly #content: () => string | Uint8Array
  readonly #onStored: () => void
  #changes = 0
  /** Up to which change the disk has it. */
  #stored = 0
  #work: Promise<void> | null = null
  #isMakingUp = false
  /** What is just taking the file's place. */
  #coming: PathLike | null = null

  /** `content` is asked for whenever it is written; `onStored` hears of each write that has reached the disk. */
  constructor(path: string, content: () => string | Uint8Array, onStored = () => {}) {
    this.path = path
    this.#content = content
    this.#onStored = onStored
  }

  get isStored(): boolean {
    return this.#stored === this.#changes
  }

  /** Its content is newer than what the disk has. */
  change(): void {
    this.#changes++
  }

  /** Comes when a power cut takes back nothing that changed until now. Whoever asks meanwhile shares the work. */
  store(): Promise<void> {
    return this.#storeUpTo(this.#changes)
  }

  /** Stores it in its own time: a write that somebody needs before takes it along, and spares one of its own. */
  async storeSoon(): Promise<void> {
    const wanted = this.#changes
    await new Promise(resolve => setTimeout(resolve, SOON_MS).unref())
    await this.#storeUpTo(wanted)
  }

  /** Stores it before the call returns. */
  storeNow(): void {
    // Without it, nothing older can come afterwards.
    if (this.#coming) rmSync(this.#coming, { force: true, recursive: true, maxRetries: 5, retryDelay: 10 })
    try {
      writeDurably(this.path, this.#content())
      this.#succeed(this.#changes)
    } catch (error) {
      this.#fail(error)
    }
  }

  async #storeUpTo(wanted: number): Promise<void> {
    while (this.#stored < wanted) {
      this.#work ??= this.#replace().finally(() => {
        this.#work = null
      })
      await this.#work
    }
  }

  async #replace(): Promise<void> {
    const change = this.#changes
    const isOld = () => this.#stored >= change
    try {
      await writeDurablyAsync(this.path, this.#content(), async (from, to) => {
        if (isOld()) return rm(from)
        this.#coming = from
        try {
          await rename(from, to)
        } finally {
          this.#coming = null
        }
      })
      this.#succeed(change)
    } catch (error) {
      // What was written at once meanwhile is newer.
      if (!isOld()) this.#fail(error)
    }
  }

  #succeed(change: number): void {
    this.#stored = Math.max(this.#stored, change)
    this.failure = null
    this.#onStored()
  }

  #fail(error: unknown): never {
    this.failure = error
    void this.#makeUp()
    throw error
  }

  async #makeUp(): Promise<void> {
    if (this.#isMakingUp) return
    this.#isMakingUp = true
    while (this.failure) await this.storeSoon().catch(() => {})
    this.#isMakingUp = false
  }
}

/** One that fails keeps no other from it. */
export function storeAllNow(files: Iterable<RewrittenFile>): void {
  const failures: unknown[] = []
  for (const file of files) {
    try {
      if (!file.isStored) file.storeNow()
    } catch (error) {
      failures.push(error)
    }
  }
  if (failures.length > 0) throw failures[0]
}
