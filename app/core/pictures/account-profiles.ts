import type { AccountProfile } from '../../shared/account-profile.ts'
import { fits, integerIn } from '../../shared/shape.ts'
import { engineLeg, isSuccess } from '../engine/engine-leg.ts'
import { type ClientBindings, isWhollyKnown, type KnownBinding } from '../observation/client-binding.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { MAX_PNG_BASE64, pngAddress } from './png.ts'
import { ProfileArt } from './profile-art.ts'
import { checkedReport, type Pictures, picturesIn, type Slot, slots } from './profile-report.ts'

const TIMEOUT_MS = 12_000
const MAX_REPLY = slots.length * MAX_PNG_BASE64 + 4096
const RETRY_MS = 60_000
const REFUSAL = 'ACCOUNT_PROFILE_UNAVAILABLE: invalid or stale profile.'

interface ProfileServices {
  bindings: ClientBindings
  folder: string
  now?: () => number
}

interface Reading {
  binding: KnownBinding
  profile: Promise<AccountProfile>
}

/** What the observation tick last had read for a client. */
interface Load {
  key: string
  /** When it may be tried again; never while it runs or after it succeeded. */
  retryAt: number
}

/** Names and pictures of accounts as the game shows them. A picture on disk is fetched again only when it changed. */
export class AccountProfiles {
  readonly #bindings: ClientBindings
  readonly #art: ProfileArt
  readonly #now: () => number
  /** The newest read of each account that is under way. */
  readonly #readings = new Map<number, Reading>()
  readonly #loads = new WeakMap<ObservedClient, Load>()

  constructor({ bindings, folder, now = Date.now }: ProfileServices) {
    this.#bindings = bindings
    this.#art = new ProfileArt(folder)
    this.#now = now
  }

  /** All who ask while the account is being read get the same answer. A read of another client takes its place. */
  async refresh(request: unknown): Promise<AccountProfile> {
    const binding = this.#bindings.admit(request)
    if (!isWhollyKnown(binding)) throw new Error(REFUSAL)
    const { pid, accountId } = binding.identity
    const current = this.#readings.get(accountId)
    if (current?.binding.identity.pid === pid && this.#bindings.isCurrent(current.binding)) return current.profile
    const reading = { binding, profile: this.#read(binding) }
    this.#readings.set(accountId, reading)
    try {
      return await reading.profile
    } finally {
      if (this.#readings.get(accountId) === reading) this.#readings.delete(accountId)
    }
  }

  /** Has the profile read once for each account on each run of a client, so that its pictures are there when asked for. */
  onLoad(client: ObservedClient, accountId: number): void {
    const { pid, sessionId, port, identityStartedUtc } = client
    const key = JSON.stringify([sessionId, port, identityStartedUtc, accountId])
    const last = this.#loads.get(client)
    if (last?.key === key && this.#now() < last.retryAt) return
    const load = { key, retryAt: Number.POSITIVE_INFINITY }
    this.#loads.set(client, load)
    this.refresh({ pid, sessionId, accountId }).catch(() => {
      load.retryAt = this.#now() + RETRY_MS
    })
  }

  async #read(binding: KnownBinding): Promise<AccountProfile> {
    const { identity } = binding
    const { accountId } = identity
    const stored = await this.#loadStored(accountId)
    const reply = await readProfile(binding, stored)
    this.#bindings.confirm(binding, REFUSAL)
    const isNewest = this.#readings.get(accountId)?.binding === binding
    const report = isNewest ? checkedReport(reply, binding, this.#now()) : null
    const pictures = report && picturesIn(report, stored)
    if (!pictures) throw new Error(REFUSAL)
    const changes = slots.map(slot => {
      const picture = pictures[slot]
      if (picture && picture !== stored[slot]) return this.#art.save(accountId, slot, picture)
      return stored[slot] && report[slot].status === 'absent' ? this.#art.remove(accountId, slot) : null
    })
    // A picture that cannot be stored is shown all the same, and sent again the next time.
    await Promise.allSettled(changes)
    const { name: displayName, featuredHeroId } = report.selection
    return { ...identity, displayName, featuredHeroId, ...addressesOf(pictures) }
  }

  async #loadStored(accountId: number): Promise<Pictures> {
    const pictures = slots.map(async slot => [slot, await this.#art.cached(accountId, slot)])
    return Object.fromEntries(await Promise.all(pictures))
  }
}

/** Names the keys of the stored pictures, which are then not sent again while they are right. */
async function readProfile({ identity, port }: KnownBinding, stored: Pictures): Promise<unknown> {
  const { pid, accountId } = identity
  const query: Record<string, string> = { account: String(accountId) }
  for (const slot of slots) if (stored[slot]) query[slot] = stored[slot].key
  const reply = await engineLeg({ port, pid, leg: 'profile', query, timeoutMs: TIMEOUT_MS, maxLength: MAX_REPLY })
  if (!reply.ok) throw new Error(reply.message)
  const length = Number(reply.headers['content-length'])
  if (!isSuccess(reply.status) || !fits(integerIn(1, MAX_REPLY), length)) throw new Error(REFUSAL)
  return JSON.parse(reply.body)
}

function addressesOf(pictures: Pictures): Record<Slot, string | null> {
  const addresses = slots.map(slot => [slot, pictures[slot] && pngAddress(pictures[slot].png)])
  return Object.fromEntries(addresses)
}
