import { useEffect } from 'react'
import { messageOf } from '../../../shared/message-of.ts'
import type { AccountIdentity } from '../../../shared/observation.ts'
import { accountIdentityKey } from '../../feeds/account-identity.ts'
import { useKeyed } from '../../feeds/keyed.ts'
import { Listenable, useListenable } from '../../feeds/listenable.ts'
import type { RosterHero } from './draft-pool.ts'

interface RosterState {
  /** Empty until it was read. After a failure the last ones stay. */
  heroes: RosterHero[]
  isLoading: boolean
  error: string | null
}

/** The champions of an account, read once and then when the operator wants it. */
class Roster extends Listenable<RosterState> {
  readonly #identity: AccountIdentity | null
  #wasRead = false

  constructor(identity: AccountIdentity | null) {
    super({ heroes: [], isLoading: false, error: null })
    this.#identity = identity
  }

  readOnce(): void {
    if (!this.#wasRead) void this.read()
  }

  readonly read = async (): Promise<void> => {
    if (!this.#identity || this.state.isLoading) return
    this.#wasRead = true
    const { heroes } = this.state
    this.renew({ heroes, isLoading: true, error: null })
    try {
      const { AccountId, Heroes } = await window.api.getRoster(this.#identity)
      if (AccountId !== this.#identity.accountId) throw new Error('Roster belongs to a different account.')
      // No account is without champions: an empty answer tells nothing.
      this.renew({ heroes: Heroes.length > 0 ? Heroes : heroes, isLoading: false, error: null })
    } catch (failure) {
      this.renew({ heroes, isLoading: false, error: messageOf(failure) })
    }
  }
}

/** `open`: whether the core would answer now */
export function useRoster(identity: AccountIdentity | null, open: boolean) {
  const roster = useKeyed(identity ? accountIdentityKey(identity) : 'none', () => new Roster(identity))
  useEffect(() => {
    if (open) roster.readOnce()
  }, [roster, open])
  return { ...useListenable(roster), refresh: roster.read }
}
