import { useCallback, useSyncExternalStore } from 'react'
import type { AccountIdentity } from '../../shared/observation.ts'
import { accountIdentityKey, useSameIdentity } from './account-identity.ts'
import { keepEqual } from './keep-equal.ts'
import { Listenable } from './listenable.ts'
import { Poll } from './poll.ts'

/** What is known of something that is read again and again: the last good status stays beside a later error. */
export interface Reading<Status> {
  status: Status | null
  error: string | null
}

const UNREAD: Reading<never> = { status: null, error: null }

interface Entry<Status> {
  reading: Listenable<Reading<Status>>
  poll: Poll<Status>
}

/** One poll for each account, however many views follow it. It ends with its last listener. */
export class AccountPolls<Status> {
  readonly #entries = new Map<string, Entry<Status>>()
  readonly #read: (identity: AccountIdentity) => Promise<Status>
  readonly #every: number | undefined

  /** `every` is the time from one read to the next, a second unless given. */
  constructor(read: (identity: AccountIdentity) => Promise<Status>, every?: number) {
    this.#read = read
    this.#every = every
  }

  /** The same object until something changes. */
  readingOf(identity: AccountIdentity | null): Reading<Status> {
    return this.#entryOf(identity)?.reading.state ?? UNREAD
  }

  follow(identity: AccountIdentity, listener: () => void): () => void {
    const entry = this.#entryOf(identity) ?? this.#open(identity)
    const leave = entry.reading.subscribe(listener)
    return () => {
      leave()
      if (entry.reading.hasListeners) return
      entry.poll.stop()
      if (this.#entryOf(identity) === entry) this.#entries.delete(accountIdentityKey(identity))
    }
  }

  /** Takes a status that came another way. A read under way is older news. */
  push(identity: AccountIdentity, status: Status): void {
    const entry = this.#entryOf(identity)
    entry?.poll.outdate()
    if (entry) adopt(entry.reading, { status, error: null })
  }

  /** Reads at once. With `afresh`, a read under way began too early to count. */
  refresh(identity: AccountIdentity, { afresh = false } = {}): void {
    const poll = this.#entryOf(identity)?.poll
    if (afresh) poll?.outdate()
    poll?.readNow()
  }

  #entryOf(identity: AccountIdentity | null): Entry<Status> | undefined {
    return identity ? this.#entries.get(accountIdentityKey(identity)) : undefined
  }

  #open(identity: AccountIdentity): Entry<Status> {
    const reading = new Listenable<Reading<Status>>(UNREAD)
    const poll = new Poll({
      read: () => this.#read(identity),
      adopt: status => adopt(reading, { status, error: null }),
      fail: error => adopt(reading, { status: reading.state.status, error }),
      every: this.#every,
    })
    const entry = { reading, poll }
    this.#entries.set(accountIdentityKey(identity), entry)
    return entry
  }
}

function adopt<Status>(known: Listenable<Reading<Status>>, reading: Reading<Status>): void {
  known.renew(keepEqual(known.state, reading))
}

/** What the account’s poll tells, for as long as the view is shown. Nothing is read without an account. */
export function useAccountPoll<Status>(polls: AccountPolls<Status>, identity: AccountIdentity | null): Reading<Status> {
  const account = useSameIdentity(identity)
  const subscribe = useCallback(
    (listener: () => void) => (account ? polls.follow(account, listener) : () => {}),
    [polls, account],
  )
  return useSyncExternalStore(subscribe, () => polls.readingOf(account))
}
