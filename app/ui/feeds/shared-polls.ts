import { keepEqual } from './keep-equal.ts'
import { Poll } from './poll.ts'

/** What is known of something that is read again and again: the last good status stays beside a later error. */
export interface Reading<Status> {
  status: Status | null
  error: string | null
}

const UNREAD: Reading<never> = { status: null, error: null }

interface Entry<Status> {
  reading: Reading<Status>
  listeners: Set<() => void>
  poll: Poll<Status>
}

/** One poll for each key, however many views follow it. It ends with its last listener. */
export class SharedPolls<Status> {
  readonly #entries = new Map<string, Entry<Status>>()
  readonly #every: number | undefined

  constructor(every?: number) {
    this.#every = every
  }

  /** The same object until something changes. */
  readingOf(key: string): Reading<Status> {
    return this.#entries.get(key)?.reading ?? UNREAD
  }

  /** `read` counts only for whoever comes first. */
  follow(key: string, read: () => Promise<Status>, listener: () => void): () => void {
    const entry = this.#entries.get(key) ?? this.#open(key, read)
    entry.listeners.add(listener)
    return () => {
      entry.listeners.delete(listener)
      if (entry.listeners.size > 0) return
      entry.poll.stop()
      if (this.#entries.get(key) === entry) this.#entries.delete(key)
    }
  }

  /** Takes a status that came another way. A read under way is older news. */
  push(key: string, status: Status): void {
    const entry = this.#entries.get(key)
    entry?.poll.outdate()
    if (entry) this.#adopt(entry, { status, error: null })
  }

  /** Reads at once. With `afresh`, a read under way began too early to count. */
  refresh(key: string, { afresh = false } = {}): void {
    const poll = this.#entries.get(key)?.poll
    if (afresh) poll?.outdate()
    poll?.hurry()
  }

  #open(key: string, read: () => Promise<Status>): Entry<Status> {
    const entry: Entry<Status> = {
      reading: UNREAD,
      listeners: new Set(),
      poll: new Poll({
        read,
        adopt: status => this.#adopt(entry, { status, error: null }),
        fail: error => this.#adopt(entry, { status: entry.reading.status, error }),
        every: this.#every,
      }),
    }
    this.#entries.set(key, entry)
    return entry
  }

  #adopt(entry: Entry<Status>, reading: Reading<Status>): void {
    const next = keepEqual(entry.reading, reading)
    if (next === entry.reading) return
    entry.reading = next
    for (const listener of entry.listeners) listener()
  }
}
