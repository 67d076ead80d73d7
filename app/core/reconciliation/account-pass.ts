import type { ActionRun } from '../../shared/action-runs.ts'
import { ACTIVE_BATTLE_VIEWS } from '../../shared/navigation-views.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { TERMINAL_VERDICTS } from '../runs/verdicts.ts'
import { redirectedArenaOperation } from './effects.ts'
import type { EvidenceContext } from './evidence-context.ts'
import { type GameReports, gameReports, ironTwinsPickup, repeatReport } from './game-reports.ts'
import { grimForestTargetFromOutput, grimForestTargetKey, isRecovered } from './grim-forest-target.ts'
import { operationDispatchOutcome, runStoppedByOperator } from './run-evidence.ts'
import { type FrontBattle, isOver } from './still-to-come.ts'

type Run = Readonly<ActionRun>

/** What is known of an account when its open questions are looked at again. */
export interface AccountFacts {
  accountId: number
  /** In the order in which they were reserved. */
  operations: readonly OperationRecord[]
  snapshot: SnapshotEnvelope | null
  /** Oldest first; those of other accounts do not matter. Rows that did not change are best the same objects. */
  runs: readonly Run[]
  /** Those of the present activation. */
  sessionRuns: readonly Run[]
  /** A process of the engine that worked for the account or its client is still to end. */
  hasProcess: boolean
  /** The last one in front of the player; absent while none was seen. */
  battle?: FrontBattle
  /** The first sample after the account was last out of sight for long, as its machine slept. */
  backAt?: string
  arenaHistory: readonly ClassicArenaHistoryRow[]
  /** Names the present activation. */
  botSession: string
  now: string
}

/** What is known of an account, with what all its operations are judged by found out once. */
interface Scene extends AccountFacts {
  reports: GameReports
  runsByOperation: Map<string | undefined, Run>
}

/** What is neither settled nor running right now. */
export function openOperations({ operations, runs }: AccountFacts): OperationRecord[] {
  const isRunning = ({ operationId }: OperationRecord) =>
    runs.some(run => run.operationId === operationId && run.status === 'running')
  return operations.filter(operation => !TERMINAL_VERDICTS.has(operation.status) && !isRunning(operation))
}

export function sceneOf(facts: AccountFacts, open: OperationRecord[]): Scene {
  const { runs, arenaHistory } = facts
  const since = (open[0]?.createdAt ?? facts.now).slice(0, 19)
  return {
    ...facts,
    // The history is long, and texts compare faster than instants.
    arenaHistory: arenaHistory.filter(row => (row.finishedAt ?? row.startedAt) >= since),
    reports: gameReports(facts),
    runsByOperation: new Map(runs.map(run => [run.operationId, run])),
  }
}

/** The operation as its run turned out to aim, and all that is known of it beside the sample. */
export function evidenceFor(reserved: OperationRecord, scene: Scene): [OperationRecord, EvidenceContext] {
  const { reports, arenaHistory, botSession, now } = scene
  const run = scene.runsByOperation.get(reserved.operationId)
  const operation = aimedOperation(reserved, run, scene)
  const { action } = operation
  const context: EvidenceContext = {
    now,
    holdSession: botSession,
    arenaHistory,
    dispatchOutcome: run && operationDispatchOutcome(operation, run),
    provablyUnsubmitted: run?.provablyUnsubmitted,
    pickup: action === 'iron-twins' ? ironTwinsPickup(operation, reports) : null,
    repeats: action === 'doom-tower-silver' ? repeatReport(operation, reports) : null,
    isOver: isOver(operation, run, scene),
  }
  return [
    operation,
    action === 'grim-forest-daily' ? { ...context, ...forestEvidence(operation, run, scene) } : context,
  ]
}

function aimedOperation(operation: OperationRecord, run: Run | undefined, scene: Scene): OperationRecord {
  const { action, accountId, createdAt, target } = operation
  if (action === 'classic-arena-farm') {
    const next = scene.operations.find(other => other.action === action && other.createdAt > createdAt)
    return redirectedArenaOperation(operation, scene.arenaHistory, run?.finishedAt ?? null, next?.createdAt)
  }
  const step = run && action === 'grim-forest-daily' ? grimForestTargetFromOutput(run) : null
  if (step?.account !== accountId) return operation
  return { ...operation, target: { ...target, key: grimForestTargetKey(step) } }
}

function forestEvidence(operation: OperationRecord, run: Run | undefined, scene: Scene): Partial<EvidenceContext> {
  const { reports, snapshot, runs, hasProcess, botSession } = scene
  const { state } = reports
  const foregroundIdle = state !== null && !showsView(state, ACTIVE_BATTLE_VIEWS)
  const forestTarget = run && grimForestTargetFromOutput(run)
  if (run && forestTarget) {
    const hasRecovered = snapshot !== null && isRecovered(operation, run, runs, snapshot.captured_utc)
    return { foregroundIdle, forestTarget, ...(hasRecovered && { dispatchOutcome: 'verified' }) }
  }
  if (hasProcess) return { foregroundIdle }
  const mayCostNothing =
    operation.expected.resource?.allowZeroDebit && !(run && operationDispatchOutcome(operation, run))
  return {
    foregroundIdle,
    stoppedAt: run?.finishedAt,
    operatorStopped: run && runStoppedByOperator(run),
    // Such a step of an earlier activation is given up.
    ...(mayCostNothing && { botSession }),
  }
}
