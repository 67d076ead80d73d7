import { createContext, use, useCallback, useEffect, useSyncExternalStore } from 'react'
import { championFamilies, championFamilyBase } from '../../../shared/champions.ts'
import type { AccountIdentity } from '../../../shared/observation.ts'
import { accountIdentityKey } from '../../feeds/account-identity.ts'
import { useKeyed } from '../../feeds/keyed.ts'
import { Listenable } from '../../feeds/listenable.ts'
import type { RosterHero } from './draft-pool.ts'

/** More at once would hold up the page and the core. */
const PORTRAIT_BATCH_SIZE = 16
const PASSES_AFTER_MS = [0, 1000, 3000]

/** The game’s own pictures, by the families of champions. Each is asked for once in a round. */
export class HeroPortraits extends Listenable<Record<string, string>> {
  readonly #identity: AccountIdentity | null
  #asked = new Set<number>()

  constructor(identity: AccountIdentity | null) {
    super({})
    this.#identity = identity
  }

  /** Ends what is under way. Pictures that did not come may be asked for again. */
  readonly beginRound = (): void => {
    this.#asked = new Set()
  }

  async load(families: number[]): Promise<void> {
    const asked = this.#asked
    let missing = families.filter(family => family > 0 && !(family in this.state) && !asked.has(family))
    for (const family of missing) asked.add(family)
    for (const pause of PASSES_AFTER_MS) {
      if (missing.length === 0) return
      await new Promise(resolve => setTimeout(resolve, pause))
      for (let first = 0; first < missing.length; first += PORTRAIT_BATCH_SIZE) {
        if (asked !== this.#asked) return
        await this.#ask(missing.slice(first, first + PORTRAIT_BATCH_SIZE))
      }
      missing = missing.filter(family => !(family in this.state))
    }
  }

  async #ask(families: number[]): Promise<void> {
    if (!this.#identity) return
    // Whoever has no picture is drawn.
    const pictures = await window.api.getHeroPortraits(this.#identity, families).catch(() => ({}))
    this.renew({ ...this.state, ...pictures })
  }
}

/** Loads the pictures of these champions, from the first on. A new reading of the roster begins a new round. */
export function useHeroPortraits(
  identity: AccountIdentity | null,
  open: boolean,
  roster: RosterHero[],
  shown: RosterHero[],
): HeroPortraits {
  const portraits = useKeyed(identity ? accountIdentityKey(identity) : 'none', () => new HeroPortraits(identity))
  // biome-ignore lint/correctness/useExhaustiveDependencies: with every reading
  useEffect(() => portraits.beginRound, [portraits, roster])
  useEffect(() => {
    if (open) void portraits.load(championFamilies(shown.map(hero => hero.TypeId)))
  }, [portraits, open, shown])
  return portraits
}

export const PortraitsContext = createContext(new HeroPortraits(null))

/** The game’s picture of a champion, as soon as it is there */
export function useHeroPortrait(typeId: number): string | undefined {
  const portraits = use(PortraitsContext)
  const family = championFamilyBase(typeId)
  return useSyncExternalStore(
    portraits.subscribe,
    useCallback(() => portraits.state[family], [portraits, family]),
  )
}
