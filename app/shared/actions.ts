import type { CodedMessage } from './observation.ts'
import type { QuestRewardSections } from './settings/quest-rewards.ts'
import { boolean, type Infer, integerIn, matching, nullable, oneOf, optional, record, string, textOf } from './shape.ts'

/** Everything that the engine can be asked to do to a game, by the name that a request carries. */
export const ACTIONS = [
  /** One Iron Twins fortress run with the day's keys. */
  'iron-twins',
  /** Collects a finished Iron Twins background multi-battle. */
  'iron-twins-finish',
  /** Collects the rewards of finished background multi-battles. */
  'multibattle-rewards',
  'campaign-daily',
  'classic-arena-farm',
  'tavern-upgrade',
  /** The daily quest or, with `accessoryUpgrade`, the Advanced accessory quest. */
  'artifact-upgrade',
  'post-fight-gear-sell',
  'summon-champions',
  'market-shards',
  /** Claims the reward of one quest. */
  'quest-claim',
  /** Claims every pending reward of the chosen quest sections. */
  'quest-claim-all',
  'close-offers',
  /** Goes back to the Bastion from a screen that blocks other work. */
  'return-bastion',
  'loyalty-reward',
  'shop-rewards',
  'playtime-rewards',
  'gem-mine',
  'classic-arena-weekly',
  'tag-arena-weekly',
  /** Auto-climbs one block of waves. */
  'doom-tower-block',
  /** Spends gold keys on the way up. */
  'doom-tower-progression',
  'doom-tower-secret-room',
  /** Repeats bosses with silver keys. */
  'doom-tower-silver',
  /** Settles a boss result from what the game shows now. */
  'doom-tower-reconcile',
  'demon-lord-fight',
  /** The daily chest and key run. */
  'demon-lord-daily',
  /** One series. */
  'tag-arena-farm',
  /** One bounded step. */
  'grim-forest-daily',
  'cursed-city-daily',
  'faction-wars-daily',
  'dungeon-replay',
  'forge-craft',
  /** One step in the lobby, the draft, the match or its rewards, named by `liveArenaAction`. */
  'live-arena-match',
  'gear-ascension',
  /** Applies the saved selection of Glyphs. */
  'glyph-apply',
  /** Hydra and Chimera: known, but always refused. */
  'weekly-clan-boss',
] as const

export type ActionName = (typeof ACTIONS)[number]

/**
 * `running`: a process of the engine works on it. `not-executed`: nothing was submitted to the game.
 * `uncertain`: it may have changed the game, which a later observation must settle. `failed`: the request provably
 * never reached the engine.
 */
export type RunStatus = 'running' | 'succeeded' | 'not-executed' | 'uncertain' | 'failed'

/** One run of one action for one account: a row of the action journal. */
export interface ActionRun {
  id: string
  pid: number
  /** The observation session of the client when the run was dispatched. */
  sessionId: string
  accountId: number
  action: ActionName
  status: RunStatus
  startedAt: string
  finishedAt: string | null
  /** What the engine printed, word for word, cut to the last 64,000 characters; closing sentences may follow. */
  output: string
  /** Null while running, and when the run ended without an exit code. */
  exitCode: number | null
  /** The unit of work, such as one quest or one stage. */
  targetKey?: string
  targetStageId?: number | null
  /** The Classic Arena opponent that was aimed at. */
  targetOpponentId?: number
  /** The quests whose rewards `quest-claim-all` set out to claim; null where the quest list could not be trusted. */
  questRewardTargets?: Partial<Record<keyof QuestRewardSections, number[] | null>>
  /** The durable operation that was reserved for the run. */
  operationId?: string
  background?: BackgroundFrame
  /** The first of `backgroundResolutions`. */
  backgroundResolution?: BackgroundResolutionFrame
  /** In order of arrival, the last 64. */
  backgroundResolutions?: BackgroundResolutionFrame[]
  summaries?: SummaryEvent[]
  outcome?: ActionOutcome
  /** What the evidence says about the reserved operation, and why. */
  operationVerdict?: string
  operationReason?: string
  /** The run was cut off by a stop. */
  stoppedByOperator?: true
  /** The request never reached a process of the engine. */
  provablyUnsubmitted?: true
}

/** Which runs changed since the version that the reader already has. */
export type ActionJournalSnapshot =
  | { version: number; changed: false }
  | { version: number; changed: true; runs: ActionRun[] }
  | { version: number; changed: true; upserted: ActionRun[]; removed: string[] }

/** One settled unit of work, as the engine summed it up. Its members depend on `kind` and are not checked. */
export interface SummaryEvent {
  at: string
  /** "unknown" for a summary that could not be read; `raw` then holds the whole line. */
  kind: string
  [member: string]: unknown
}

const state = textOf(1, Number.POSITIVE_INFINITY)
const safeInteger = integerIn(Number.MIN_SAFE_INTEGER)
const count = integerIn(0)

const demonLordResult = record({
  difficulty: safeInteger,
  keysSpent: safeInteger,
  damage: safeInteger,
  target: safeInteger,
  targetMet: boolean,
  /** The damage of all keys of the period together. */
  cumulativeDamage: optional(count),
})

/** What an action may report when it succeeds; the other actions report no result. */
export const actionResults = {
  /** Also what `multibattle-rewards` reports, under this name. */
  'campaign-daily': record({
    state,
    battleId: string,
    battleResult: string,
    questId: safeInteger,
    countCollected: safeInteger,
    countRequired: safeInteger,
    stageId: safeInteger,
    energy: safeInteger,
    energyCost: safeInteger,
  }),
  'tavern-upgrade': record({
    state,
    questId: safeInteger,
    heroId: safeInteger,
    heroTypeId: safeInteger,
    level: safeInteger,
    affinity: safeInteger,
    brewCount: safeInteger,
    countCollected: safeInteger,
    countRequired: safeInteger,
  }),
  'artifact-upgrade': record({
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
  }),
  'post-fight-gear-sell': record({
    state,
    examined: safeInteger,
    sold: safeInteger,
    kept: safeInteger,
    silverEarned: safeInteger,
    silverBalance: safeInteger,
  }),
  'summon-champions': record({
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
  }),
  'market-shards': record({
    state: oneOf('settled', 'deferred'),
    /** Names the Market stock that was bought from. */
    revision: matching(/^[1-9]\d{0,18}$/),
    mystery: count,
    ancient: count,
    silver: count,
  }),
  'demon-lord-fight': demonLordResult,
  'demon-lord-daily': demonLordResult,
}

export type ActionResults = { [A in keyof typeof actionResults]: Infer<(typeof actionResults)[A]> }

/** What older journal rows hold for `market-shards`: one purchase, or one refresh of the stock. */
export interface MarketPurchase {
  state: string
  /** 1 for a Mystery Shard, else an Ancient Shard. */
  kind: number
  silver: number
}

export interface ActionFailure {
  action: ActionName
  error: CodedMessage
}

export type ActionSuccess =
  | { [A in keyof ActionResults]: { action: A; result: ActionResults[A] } }[keyof ActionResults]
  | { action: 'market-shards'; result: MarketPurchase }

export type ActionOutcome = ActionFailure | ActionSuccess

/** The engine's notice that the work of a run goes on in the background of the game. */
export interface BackgroundFrame {
  action: ActionName
  /** The engine's own id of the background run. */
  runId: string
  stageId: number
  /** Start of the game process that fights. */
  processStartedUtc: string
  /** The token of the bot session that dispatched the run. */
  botSession: string
  periodId: string
  /** What the engine expects to find at the end; its own business. */
  expected: unknown
}

/** The engine's notice that background work ended: its rewards were collected, or it was given up. */
export const backgroundResolutionFrame = record({
  /** Need not be the action of the run that reports it. */
  action: oneOf(
    'multibattle-rewards',
    'iron-twins-finish',
    'campaign-daily',
    'iron-twins',
    'doom-tower-block',
    'doom-tower-progression',
    'doom-tower-silver',
  ),
  runId: textOf(1, 256),
  stageId: nullable(integerIn(1)),
  status: oneOf('collected', 'retired'),
  accounting: oneOf('settled', 'pending'),
  cause: nullable(textOf(0, 256)),
})

export type BackgroundResolutionFrame = Infer<typeof backgroundResolutionFrame>
