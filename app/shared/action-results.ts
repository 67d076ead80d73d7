import { boolean, integerIn, matching, oneOf, optional, record, string, textOf } from './shape.ts'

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

export const marketResult = record({
  state: oneOf('settled', 'deferred'),
  /** Names the Market stock that was bought from. */
  revision: matching(/^[1-9]\d{0,18}$/),
  mystery: count,
  ancient: count,
  silver: count,
})

export const demonLordResult = record({
  difficulty: safeInteger,
  keysSpent: safeInteger,
  damage: safeInteger,
  target: safeInteger,
  targetMet: boolean,
  /** The damage of all keys of the period together. */
  cumulativeDamage: optional(count),
})
