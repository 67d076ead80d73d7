import { boolean, integerIn, matching, oneOf, optional, record, string, textOf, where } from './shape.ts'

/** What the engine reports of actions that succeeded: one shape for each kind of report. */

const state = textOf(1, Number.POSITIVE_INFINITY)
const safeInteger = integerIn(Number.MIN_SAFE_INTEGER)
const count = integerIn(0)

/** Also what `multibattle-rewards` reports, under the name of `campaign-daily`. */
export const campaignResult = record({
  state,
  battleId: string,
  battleResult: string,
  questId: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
  stageId: safeInteger,
  energy: safeInteger,
  energyCost: safeInteger,
})

export const tavernResult = record({
  state,
  questId: safeInteger,
  heroId: safeInteger,
  heroTypeId: safeInteger,
  level: safeInteger,
  affinity: safeInteger,
  brewCount: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
})

export const upgradeResult = record({
  state,
  questId: safeInteger,
  artifactId: safeInteger,
  artifactRevision: safeInteger,
  level: safeInteger,
  rankId: safeInteger,
  silverCost: safeInteger,
  silverBalance: safeInteger,
  failedUpgrades: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
  isAccessory: boolean,
})

export const gearSellResult = record({
  state,
  examined: safeInteger,
  sold: safeInteger,
  kept: safeInteger,
  silverEarned: safeInteger,
  silverBalance: safeInteger,
})

export const summonResult = record({
  state,
  questId: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
  shardCount: safeInteger,
  collectionCount: safeInteger,
  collectionCapacity: safeInteger,
  reserveCount: safeInteger,
  reserveCapacity: safeInteger,
  summonToReserve: boolean,
})

const MAX_MARKET_OFFERS = 64
const MAX_OFFER_SILVER = 2_147_483_647
/** The last instant that the game can name, in its own ticks. */
const MAX_MARKET_REVISION = 3155378975999999999n

const marketMembers = record({
  /** "deferred" when some of it was bought, and more must wait. */
  state: oneOf('settled', 'deferred'),
  /** Names the Market stock that was bought from. */
  revision: matching(/^[1-9]\d{0,18}$/),
  mystery: count,
  ancient: count,
  silver: count,
})

export const marketResult = where(
  marketMembers,
  'a possible purchase',
  ({ state, revision, mystery, ancient, silver }) => {
    const bought = mystery + ancient
    if (BigInt(revision) > MAX_MARKET_REVISION || bought > MAX_MARKET_OFFERS) return false
    return bought > 0 ? silver > 0 && silver <= bought * MAX_OFFER_SILVER : silver === 0 && state === 'settled'
  },
)

const demonLordMembers = record({
  difficulty: safeInteger,
  keysSpent: safeInteger,
  damage: safeInteger,
  target: safeInteger,
  targetMet: boolean,
  /** The damage of all keys of the period together. */
  cumulativeDamage: optional(count),
})

export const demonLordResult = where(
  demonLordMembers,
  'a possible fight',
  ({ damage, target, targetMet, cumulativeDamage }) =>
    cumulativeDamage === undefined ||
    (damage >= 0 && cumulativeDamage >= damage && targetMet === cumulativeDamage >= target),
)
