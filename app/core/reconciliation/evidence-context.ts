import type { BackgroundFrame } from '../../shared/action-runs.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import type { GrimForestTarget } from './grim-forest-target.ts'

/** "verified": the run took effect, as it reported. "not-executed": nothing was sent to the game. */
export type DispatchOutcome = 'verified' | 'not-executed'

/** An Iron Twins run whose rewards were collected from the background. */
export interface IronTwinsPickup {
  runId: string
  stageId: number
  observedSpend: number
  energyBefore: number
  energyAfter: number
}

/** How the game's own repeats of a boss ended. */
export interface RepeatReport {
  wonBattles: number | null
  completedBattles: number | null
}

/** What is known of an operation beside its record and the sample. */
export interface EvidenceContext {
  /** When it is judged. */
  now: string
  /** What the run itself proves. */
  dispatchOutcome?: DispatchOutcome | null
  /** The request never reached a process of the engine. */
  provablyUnsubmitted?: boolean
  /** The run ends just now: the game is the one that it worked on, unless the sample names another. */
  isRunEnding?: boolean
  /** The activation of the account in which the run's word is heard. */
  botSession?: string
  /** Only operations of this activation still hold their target. */
  holdSession?: string
  /** The game carries the run on in the background. */
  background?: BackgroundFrame
  pickup?: IronTwinsPickup | null
  repeats?: RepeatReport | null
  arenaHistory?: readonly ClassicArenaHistoryRow[]
  forestTarget?: GrimForestTarget | null
  /** No battle is in front of the player. */
  foregroundIdle?: boolean
  operatorStopped?: boolean
  /** When the run ended; older samples say nothing about its end. */
  stoppedAt?: string | null
  /** Nothing can come of it any more: neither a report nor a change of the game. */
  isOver?: boolean
}
