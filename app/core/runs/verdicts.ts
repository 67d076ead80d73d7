/**
 * What the evidence says of a command that was sent to a game. "pending-game": the game itself still works on it.
 * "unknown": evidence is missing or contradicts itself. "retired": it can no longer be proven, and is given up.
 */
export const VERDICTS = ['confirmed', 'not-executed', 'pending-game', 'unknown', 'retired'] as const

export type Verdict = (typeof VERDICTS)[number]

/** These release the target for new work; the other two hold it. */
export const TERMINAL_VERDICTS: ReadonlySet<string> = new Set<Verdict>(['confirmed', 'not-executed', 'retired'])

/** The reason code that decided, and the values that were read for it. */
export type Evidence = { reason: string } & Record<string, unknown>

/** What settles an operation in its file. */
export interface SettlePatch {
  /** Equal to the verdict. */
  status: Verdict
  verdict: Verdict
  evidence: Evidence
  finishedAt: string | null
}

export interface ReconcileResult {
  verdict: Verdict
  reason: string
  /** Null when the file already says so. */
  patch: SettlePatch | null
  /** Null when nothing must be withheld. */
  holdTarget: { action: string; target: OperationTarget } | null
}

/** What an operation works on. */
export interface OperationTarget {
  key: string
  stageId?: number
  questId?: number
  opponentId?: number
  difficultyId?: number
  floor?: number
}
