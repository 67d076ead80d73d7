import { QUEST_METADATA_ACTIONS } from '../../shared/actions.ts'
import { canonical } from '../../shared/canonical.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf, nextMidnight, parseUtcIso, toIso } from '../../shared/time.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { type ReconcileResult, TERMINAL_VERDICTS, type Verdict } from '../runs/verdicts.ts'
import type { EffectFacts, EffectReading } from './effect-reading.ts'
import { ARENA_ACTIONS, appraiseEffect } from './effects.ts'
import type { DispatchOutcome, EvidenceContext } from './evidence-context.ts'
import { matchingBackground } from './tower-and-boss-effects.ts'

interface Answer {
  verdict: Verdict
  reason: string
  facts?: object
}

/**
 * Judges one operation by one sample and by what else is known of it. Nothing is ever sent again on the strength of
 * the answer: a final verdict releases the target for new work, and any other holds it.
 */
export function reconcileOperation(
  operation: OperationRecord,
  snapshot: SnapshotEnvelope | null,
  context: EvidenceContext,
): ReconcileResult {
  const { status, action, target } = operation
  if (TERMINAL_VERDICTS.has(status))
    return { verdict: status as Verdict, reason: 'ALREADY_SETTLED', patch: null, holdTarget: null }
  const { verdict, reason, facts } = judge(operation, snapshot, context)
  const evidence = { reason, ...facts }
  const isStored = status === verdict && canonical(operation.evidence) === canonical(evidence)
  const isHeld = !TERMINAL_VERDICTS.has(verdict) && mayHold(operation, snapshot, context)
  return {
    verdict,
    reason,
    patch: isStored ? null : { status: verdict, verdict, evidence, finishedAt: context.now },
    holdTarget: isHeld ? { action, target } : null,
  }
}

/** Work of an earlier activation or game process can still be settled, but holds nothing back. */
function mayHold(operation: OperationRecord, snapshot: SnapshotEnvelope | null, { holdSession }: EvidenceContext) {
  if (holdSession === undefined) return true
  return operation.botSession === holdSession && isSameProcess(operation, snapshot) !== false
}

function judge(operation: OperationRecord, snapshot: SnapshotEnvelope | null, context: EvidenceContext): Answer {
  if (context.provablyUnsubmitted) return { verdict: 'not-executed', reason: 'EXPLICIT_NO_DISPATCH' }
  const proven = provenOutcome(operation, snapshot, context)
  const gap = gapBetween(operation, snapshot)
  if (gap && proven === 'verified') return { verdict: 'confirmed', reason: 'DISPATCH_OUTCOME_VERIFIED' }
  if (gap && proven === 'not-executed') return { verdict: 'not-executed', reason: 'EXPLICIT_NO_DISPATCH' }
  if (gap) return { verdict: 'unknown', reason: gap }
  if (snapshot?.state.Account?.AccountId !== operation.accountId)
    return { verdict: 'unknown', reason: 'IDENTITY_ACCOUNT_MISMATCH' }

  const facts: EffectFacts = {
    operation,
    expected: operation.expected,
    snapshot,
    account: snapshot.state.Account,
    context,
  }
  const reading = appraiseEffect(facts)
  if (reading.status === 'confirmed') return { verdict: 'confirmed', reason: reading.reason, facts: reading.facts }
  const judgement = { ...facts, reading, proven, hasOtherProcess: isSameProcess(operation, snapshot) === false }
  const rule = verdictRules.find(({ applies }) => applies(judgement))
  if (!rule) return { verdict: 'unknown', reason: reading.reason, facts: reading.facts }
  return { verdict: rule.verdict, reason: rule.reason, facts: rule.facts?.(judgement) ?? reading.facts }
}

/** What keeps the sample from being compared with the operation's baseline. */
function gapBetween(operation: OperationRecord, snapshot: SnapshotEnvelope | null): string | null {
  if (Object.keys(operation.expected).length === 0) return 'LEGACY_OR_MISSING_BASELINE'
  const captured = parseUtcIso(snapshot?.captured_utc)
  if (!captured) return 'NO_FRESH_SNAPSHOT'
  return captured.text < (operation.submittedAt ?? operation.createdAt) ? 'SNAPSHOT_PREDATES_SUBMISSION' : null
}

/** Whether the sample shows the game process that the operation was sent to; null when it does not tell. */
function isSameProcess(operation: OperationRecord, snapshot: SnapshotEnvelope | null): boolean | null {
  if (!snapshot) return null
  if (snapshot.pid !== operation.pid) return false
  const started = toIso(snapshot.state.StartedUtc)
  return started === null ? null : started === operation.processStartedUtc
}

/** The run's own word counts only for the game process and the activation in which it worked. */
function provenOutcome(
  operation: OperationRecord,
  snapshot: SnapshotEnvelope | null,
  context: EvidenceContext,
): DispatchOutcome | null {
  const isBound = isSameProcess(operation, snapshot) ?? context.isRunEnding
  return isBound && !hasOtherSession(operation, context) ? (context.dispatchOutcome ?? null) : null
}

function hasOtherSession({ botSession }: OperationRecord, context: EvidenceContext): boolean {
  return context.botSession !== undefined && context.botSession !== botSession
}

/** Everything that the verdict rules go by. */
interface Judgement extends EffectFacts {
  reading: EffectReading
  /** What the run proves of itself. */
  proven: DispatchOutcome | null
  hasOtherProcess: boolean
}

interface VerdictRule {
  verdict: Verdict
  reason: string
  applies: (judgement: Judgement) => boolean
  /** In place of those of the reading. */
  facts?: (judgement: Judgement) => object
}

/** The first that applies decides. Without any, the operation stays unknown for the reason of its reading. */
const verdictRules: VerdictRule[] = [
  {
    verdict: 'confirmed',
    reason: 'DOOM_ROOM_LOSS_CONFIRMED',
    applies: ({ operation, proven }) => operation.action === 'doom-tower-secret-room' && proven === 'verified',
  },
  {
    verdict: 'confirmed',
    reason: 'DISPATCH_OUTCOME_VERIFIED',
    applies: ({ operation, reading, proven }) => proven === 'verified' && outlastsReading(operation.action, reading),
  },
  {
    verdict: 'pending-game',
    reason: 'MATCHING_GAME_RUN',
    applies: judgement => matchingBackground(judgement) !== null,
    facts: judgement => ({ ...judgement.reading.facts, runId: matchingBackground(judgement)?.runId }),
  },
  {
    verdict: 'not-executed',
    reason: 'EXPLICIT_NO_DISPATCH',
    applies: ({ operation: { action }, context }) =>
      context.dispatchOutcome === 'not-executed' && (ARENA_ACTIONS.has(action) || action === 'demon-lord-daily'),
  },
  {
    verdict: 'not-executed',
    reason: 'EXPLICIT_NO_DISPATCH',
    applies: ({ operation, context, reading, hasOtherProcess }) =>
      context.dispatchOutcome === 'not-executed' &&
      !hasOtherProcess &&
      !hasOtherSession(operation, context) &&
      (!contradicts(reading) || reading.reason === 'QUEST_PERIOD_CHANGED'),
  },
  {
    verdict: 'retired',
    reason: 'GENERATION_CHANGED_UNCHANGED_STATE',
    applies: judgement => isLostForGood(judgement) && judgement.reading.status === 'unchanged',
  },
  {
    verdict: 'retired',
    reason: 'GENERATION_CHANGED_TOKEN_CONTRADICTORY',
    applies: judgement => isLostForGood(judgement) && judgement.reading.reason === 'TOKEN_DEBIT_CONTRADICTORY',
    facts: ({ reading, expected: { tokens } }) => ({ ...reading.facts, before: tokens?.before ?? null }),
  },
  {
    verdict: 'retired',
    reason: 'GENERATION_CHANGED_ZERO_TOKEN_BASELINE',
    applies: judgement => isLostForGood(judgement) && hadNoTokens(judgement),
    facts: ({ account, expected: { tokens } }) => ({
      field: tokens?.field,
      before: 0,
      current: tokens && account[tokens.field],
    }),
  },
  {
    verdict: 'retired',
    reason: 'QUEST_PERIOD_CHANGED',
    applies: ({ reading }) => reading.reason === 'QUEST_PERIOD_CHANGED',
  },
  { verdict: 'retired', reason: 'OPERATION_PERIOD_OVER', applies: isPeriodOver },
  {
    verdict: 'retired',
    reason: 'OPERATOR_STOP_UNCHANGED_STATE',
    applies: judgement => isForestAtRest(judgement) && judgement.context.operatorStopped === true,
  },
  {
    verdict: 'retired',
    reason: 'SESSION_CHANGED_ZERO_DEBIT_UNCHANGED',
    applies: judgement =>
      isForestAtRest(judgement) &&
      judgement.expected.resource?.allowZeroDebit === true &&
      (judgement.hasOtherProcess || hasOtherSession(judgement.operation, judgement.context)),
  },
  {
    verdict: 'retired',
    reason: 'DEMON_PERIOD_ROLLED_OVER',
    applies: ({ reading: { reason, facts } }) => reason === 'DEMON_PERIOD_CHANGED' && facts.periodAdvanced === true,
  },
  {
    verdict: 'retired',
    reason: 'RUN_OVER_UNCHANGED_STATE',
    applies: ({ reading, context, hasOtherProcess }) =>
      context.isOver === true && reading.isUntouched && !hasOtherProcess,
  },
]

/** A balance that has grown contradicts nothing: tokens and energy come back by themselves. */
function contradicts({ status, isUntouched }: EffectReading): boolean {
  return status === 'contradictory' && !isUntouched
}

/** Whether the result that a run reports stands against what a later sample shows. */
function outlastsReading(action: string, reading: EffectReading): boolean {
  if (ARENA_ACTIONS.has(action)) return true
  if (action === 'demon-lord-daily')
    return reading.reason !== 'DEMON_PERIOD_CHANGED' && reading.reason !== 'DEMON_REVISION_CHANGED'
  return (action === 'grim-forest-daily' || action === 'artifact-upgrade') && !contradicts(reading)
}

/** The game was started anew, and keeps no report that could still tell. */
function isLostForGood({ hasOtherProcess, context }: Judgement): boolean {
  return hasOtherProcess && context.reportAbsent === true
}

/** A refill had to come before any fight: there is no balance to compare with. */
function hadNoTokens({ expected: { tokens }, reading }: Judgement): boolean {
  const isUndecided = ['TOKEN_DEBIT_NOT_EXPECTED', 'ARENA_OPPONENT_RESULT_UNCONFIRMED'].includes(reading.reason)
  return isUndecided && tokens?.allowIncrease === true && tokens.before === 0 && tokens.after === 0
}

/** Iron Twins belong to their UTC day, a quest to its deadline. */
function isPeriodOver({ operation: { action, periodId }, snapshot }: Judgement): boolean {
  const captured = instantOf(snapshot.captured_utc)
  if (action === 'iron-twins') return captured >= nextMidnight(instantOf(periodId))
  return QUEST_METADATA_ACTIONS.has(action) && captured >= (parseUtcIso(periodId)?.ms ?? Number.NaN)
}

/** No battle of the Grim Forest is in sight, and its energy is what it was. */
function isForestAtRest({ operation, reading, context, snapshot }: Judgement): boolean {
  const { foregroundIdle, stoppedAt } = context
  const isLater = !stoppedAt || instantOf(snapshot.captured_utc) >= instantOf(stoppedAt)
  return (
    operation.action === 'grim-forest-daily' && reading.status === 'unchanged' && foregroundIdle === true && isLater
  )
}
