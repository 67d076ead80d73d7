import { INT32_MAX, integerIn, list } from '../shape.ts'

export const opponentPower = integerIn(1, INT32_MAX)

/** Refills from the inbox that an arena may take in a game day, besides those about to expire. */
export const inboxRefillsPerDay = integerIn(0, 100)

export const gemRefillsPerReset = integerIn(0, 8)

/** Kinds of champions, such as those to stay away from. */
export const championTypeIds = list(integerIn(1, INT32_MAX), { max: 256, distinct: true })

/** A team of four that the player saved in the game, for quests that ask for a faction or an affinity. */
export const questTeamPreset = integerIn(101, 115)
