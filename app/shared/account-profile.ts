import type { AccountIdentity } from './observation.ts'

/** How the game shows a player. Pictures are PNG data addresses; null where the account has none. */
export interface AccountProfile extends AccountIdentity {
  displayName: string
  featuredHeroId: number | null
  avatar: string | null
  frame: string | null
  champion: string | null
}
