import { useCallback, useSyncExternalStore } from 'react'
import type { AccountIdentity } from '../../shared/observation.ts'
import { accountIdentityKey } from './account-identity.ts'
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

/** One poll for each account, however many views follow it. It ends with its last listener. */
export class AccountPolls<Status> {
  readonly #entries = new Map<string, Entry<Status>>()
  readonly #read: (identity: AccountIdentity) => Promise<Status>
  readonly #every: number | undefined

  /** `every` is the pause after each answer, a second unless given. */
  constructor(read: (identity: AccountIdentity) => Promise<Status>, every?: number) {
    this.#read = read
    this.#every = every
  }

  /** The same object until something changes. */
  readingOf(identity: AccountIdentity | null): Reading<Status> {
    return this.#entryOf(identity)?.reading ?? UNREAD
  }

  follow(identity: AccountIdentity, listener: () => void): () => void {
    const entry = this.#entryOf(identity) ?? this.#open(identity)
    entry.listeners.add(listener)
    return () => {
      entry.listeners.delete(listener)
      if (entry.listeners.size > 0) return
      entry.poll.stop()
      if (this.#entryOf(identity) === entry) this.#entries.delete(accountIdentityKey(identity))
    }
  }

  /** Takes a status that came another way. A read under way is older news. */
  push(identity: AccountIdentity, status: Status): void {
    const entry = this.#entryOf(identity)
    entry?.poll.outdate()
    if (entry) this.#adopt(entry, { status, error: null })
  }

  /** Reads at once. With `afresh`, a read under way began too early to count. */
  refresh(identity: AccountIdentity, { afresh = false } = {}): void {
    const poll = this.#entryOf(identity)?.poll
    if (afresh) poll?.outdate()
    poll?.hurry()
  }

  #entryOf(identity: AccountIdentity | null): Entry<Status> | undefined {
    return identity ? this.#entries.get(accountIdentityKey(identity)) : undefined
  }

  #open(identity: AccountIdentity): Entry<Status> {
    const entry: Entry<Status> = {
      reading: UNREAD,
      listeners: new Set(),
      poll: new Poll({
        read: () => this.#read(identity),
        adopt: status => this.#adopt(entry, { status, error: null }),
        fail: error => this.#adopt(entry, { status: entry.reading.status, error }),
        every: this.#every,
      }),
    }
    this.#entries.set(accountIdentityKey(identity), entry)
    return entry
  }

  #adopt(entry: Entry<Status>, reading: Reading<Status>): void {
    const next = keepEqual(entry.reading, reading)
    if (next === entry.reading) return
    entry.reading = next
    for (const listener of entry.listeners) listener()
  }
}

/** What the account’s poll tells, for as long as the view is shown. Nothing is read without an account. */
export function useAccountPoll<Status>(polls: AccountPolls<Status>, identity: AccountIdentity | null): Reading<Status> {
  const subscribe = useCallback(
    (listener: () => void) => (identity ? polls.follow(identity, listener) : () => {}),
    [polls, identity],
  )
  return useSyncExternalStore(subscribe, () => polls.readingOf(identity))
}
