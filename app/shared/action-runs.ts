import { type ActionName, type ActionResults, BACKGROUND_STARTS, GENERIC_RESOLVER_ACTIONS } from './actions.ts'
import type { CodedMessage } from './observation.ts'
import type { QuestRewardSections } from './settings/quest-rewards.ts'
import { type Infer, integerIn, nullable, oneOf, record, textOf } from './shape.ts'

/**
 * `running`: a process of the engine works on it. `not-executed`: nothing was submitted to the game.
 * `uncertain`: it may have changed the game, which a later observation must settle. `failed`: the request provably
 * never reached the engine.
 */
export type RunStatus = 'running' | 'succeeded' | 'not-executed' | 'uncertain' | 'failed'

/** What the core adds to the output of a run that may have changed the game. Nobody reads it as the engine's own word. */
export const NOT_VERIFIED = 'Command did not verify success. Check the game state in game; nothing was retried.'
export function uncertainOutcome(accountId: number | string, target: string): string {
  return `Uncertain outcome. Account ${accountId} keeps running; ${target} is held until a fresh read reconciles it. Nothing is retried or replayed.`
}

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
  /** The game has shown what the run was paid for; false when it only had the time to. */
  isShown?: boolean
}

/**
 * Which runs changed since the version that the reader already has. Long journals are told in parts: `more` asks the
 * reader to come back at once.
 */
export type ActionJournalSnapshot =
  | { version: number; changed: false }
  | { version: number; changed: true; more?: true; runs: ActionRun[] }
  | { version: number; changed: true; more?: true; upserted: ActionRun[]; removed: string[] }

/** One settled unit of work, as the engine summed it up. Its members depend on `kind` and are not checked. */
export interface SummaryEvent {
  at: string
  /** "unknown" for a summary that could not be read; `raw` then holds the whole line. */
  kind: string
  [member: string]: unknown
}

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
  action: oneOf(...BACKGROUND_STARTS, ...GENERIC_RESOLVER_ACTIONS),
  runId: textOf(1, 256),
  stageId: nullable(integerIn(1)),
  status: oneOf('collected', 'retired'),
  accounting: oneOf('settled', 'pending'),
  cause: nullable(textOf(0, 256)),
})

export type BackgroundResolutionFrame = Infer<typeof backgroundResolutionFrame>
