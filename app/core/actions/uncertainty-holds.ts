import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import { OPERATION_ACTIONS } from '../../shared/actions.ts'
import { classicExcludedOpponents, type HoldRow, holdKeysFrom, withheldByHold } from '../runs/operation-hold-scope.ts'
import { appendOutput } from '../runs/output-lines.ts'
import type { ActionManager } from './actions.ts'

/** Withholds what an uncertain run may have done already. */
export class UncertaintyHolds {
  readonly #manager: ActionManager

  constructor(manager: ActionManager) {
    this.#manager = manager
  }

  /** Refuses what is withheld. Answers with the Classic Arena opponents that must be left alone. */
  admit(request: ActionRequest): number[] {
    const { accountId, action, targetKey, targetOpponentId, targetStageId, excludedOpponentIds } = request
    if (!OPERATION_ACTIONS.has(action)) return []
    const holds = this.rows(accountId)
    if (withheldByHold(request, holdKeysFrom(holds)))
      throw new Error(
        `ACTION_OPERATION_HELD: ${action} target ${targetKey ?? targetOpponentId ?? targetStageId ?? action} has an unresolved operation; nothing was started or replayed.`,
      )
    return action === 'classic-arena-farm' ? classicExcludedOpponents(holds, excludedOpponentIds) : []
  }

  /** What is withheld until the account is stopped and started again. */
  rows(accountId: number): HoldRow[] {
    return this.#manager
      .sessionRuns()
      .filter(run => run.accountId === accountId && run.status === 'uncertain')
      .map(({ action, finishedAt, pid, sessionId }) => ({
        id: `legacy:${action}:${finishedAt}`,
        accountId,
        pid,
        sessionId,
        action,
        status: 'uncertain',
        verdict: 'unknown',
        reason: 'LEGACY_OR_MISSING_BASELINE',
        finishedAt,
      }))
  }

  /** The run may have changed the game: nothing that aims at the same is sent until that is settled. */
  hold(run: ActionRun): void {
    const { accountId, pid, action } = run
    const { processes, queue } = this.#manager
    appendOutput(
      run,
      `\nUncertain outcome. Account ${accountId} keeps running; ${action} is held until a fresh read reconciles it. Nothing is retried or replayed.`,
    )
    processes.kill(pid, accountId)
    queue.dropForRun(run, `${action} ended uncertain and is held until a fresh read reconciles it`)
    this.#manager.tell(
      pid,
      'change',
      `${action} ended uncertain — account ${accountId} keeps running; ${action} is held until a fresh read reconciles it.`,
    )
  }
}
