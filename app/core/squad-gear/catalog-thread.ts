import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { CatalogChanges } from './catalog-changes.ts'
import type { CatalogFile } from './catalog-file.ts'
import { type PackedEntries, unpack } from './packed-entries.ts'
import type { ToolLocations } from './source-files.ts'

type Method = Exclude<keyof CatalogChanges, symbol>
type ArgsOf<M extends Method> = Parameters<CatalogChanges[M]>
type ResultOf<M extends Method> = ReturnType<CatalogChanges[M]>

export interface Change {
  method: Method
  args: unknown[]
  /** The fingerprint of the catalog that the asking thread has; undefined for none. */
  known: string | null | undefined
}

interface Update {
  fingerprint: string | null
  /** False when only the entries that changed are there. */
  isWhole: boolean
  packed: PackedEntries
}

export type Reply = { ok: true; value: unknown; update: Update } | { ok: false; message: string }

/**
 * Lets another thread change the catalog, one change after the other: the files of the outside tools and the catalog
 * itself can be too large to be read and written between two turns of the event loop.
 */
export class CatalogThread {
  readonly #file: CatalogFile
  readonly #folders: { root: string; locations: ToolLocations }
  #worker: Worker | null = null
  #last: Promise<unknown> = Promise.resolve()
  #waiting = 0

  constructor(file: CatalogFile, folders: { root: string; locations: ToolLocations }) {
    this.#file = file
    this.#folders = folders
  }

  get isBusy(): boolean {
    return this.#waiting > 0
  }

  run<M extends Method>(method: M, ...args: ArgsOf<M>): Promise<ResultOf<M>> {
    this.#waiting++
    const done = this.#last.then(() => this.#carryOut(method, args)).finally(() => this.#stopWhenIdle())
    this.#last = done.catch(() => {})
    return done as Promise<ResultOf<M>>
  }

  /** Done when this thread's copy of the catalog is the changed one. */
  async #carryOut(method: Method, args: unknown[]): Promise<unknown> {
    const worker = this.#worker ?? this.#start()
    worker.postMessage({ method, args, known: this.#file.kept?.fingerprint } satisfies Change)
    const reply: Reply = (await once(worker, 'message'))[0]
    if (!reply.ok) throw new Error(reply.message)
    const { fingerprint, isWhole, packed } = reply.update
    const news = await unpack(packed)
    this.#file.kept = { fingerprint, entries: isWhole ? news : { ...this.#file.kept?.entries, ...news } }
    return reply.value
  }

  #start(): Worker {
    const worker = new Worker(new URL('./catalog-worker.ts', import.meta.url), { workerData: this.#folders })
    // Whoever waits for it hears of its failure, such as a lack of memory; the next change gets a new one.
    worker.once('error', () => {
      this.#worker = null
    })
    this.#worker = worker
    return worker
  }

  #stopWhenIdle(): void {
    this.#waiting--
    if (this.#waiting > 0) return
    this.#worker?.terminate()
    this.#worker = null
  }
}
