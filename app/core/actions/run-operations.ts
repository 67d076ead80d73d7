import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import { OPERATION_ACTIONS } from '../../shared/actions.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { stamp } from '../../shared/time.ts'
import type { ObservationStore } from '../observation/observation.ts'
import { reconcileRun } from '../reconciliation/action-reconciliation.ts'
import { operationReservation } from '../runs/operation-baselines.ts'
import type { ReservationInput } from '../runs/operation-record.ts'
import { OperationStore } from '../runs/operation-store.ts'
import type { Reservation } from '../runs/output-lines.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { AccountControls } from './account-control.ts'

interface RunOperationsOptions {
  durablePath: (name: string) => string
  store: ObservationStore
  accounts: AccountControls
  settings: Pick<SettingsStores, 'classicArena'>
  now: () => number
}

/** Writes down what a run is to change before the engine hears of it, and what became of that when the run has ended. */
export class RunOperations {
  readonly store: OperationStore
  readonly #options: RunOperationsOptions

  constructor(options: RunOperationsOptions) {
    this.#options = options
    this.store = new OperationStore(options.durablePath('desktop-actions'), options.now)
  }

  /** What the action is to change; null where nothing is reserved. Throws when the sample does not show how it stands. */
  plan(request: ActionRequest, snapshot: SnapshotEnvelope): ReservationInput | null {
    if (!OPERATION_ACTIONS.has(request.action)) return null
    const { accounts, now } = this.#options
    const { token: botSession } = accounts.of(request.accountId)
    return operationReservation({ request, snapshot, now: now(), botSession })
  }

  reserve(row: ActionRun, plan: ReservationInput): Reservation {
    const { accountId } = row
    try {
      const operation = this.store.reserve(accountId, plan)
      const { operationId, target } = operation
      Object.assign(row, { operationId, targetKey: target.key, targetStageId: target.stageId ?? null })
      return { operation, bindRun: runId => void this.store.bindRun(accountId, operationId, runId) }
    } catch (error) {
      throw new Error(`ACTION_OPERATION_RESERVE_FAILED: ${messageOf(error)}`, { cause: error })
    }
  }

  /** Judges what a run that has just ended was to change. */
  judge(run: ActionRun): void {
    const { accountId, pid, operationId } = run
    if (!operationId) return
    const { store, accounts, now } = this.#options
    try {
      const operation = this.store.read(accountId).find(row => row.operationId === operationId)
      if (!operation) return
      const { verdict, reason, patch } = reconcileRun(operation, {
        run,
        snapshot: okSnapshot(store.clients.get(pid)?.result ?? null),
        botSession: accounts.of(accountId).token,
        arenaHistory: this.arenaHistory(accountId),
        now: stamp(now()),
      })
      if (patch) this.store.settle(accountId, operationId, patch)
      run.operationVerdict = verdict
      run.operationReason = reason
    } catch (error) {
      run.operationVerdict = 'unknown'
      run.operationReason = this.failure(pid, operationId, error)
    }
  }

  /** What could not be judged, or whose verdict could not be written down, stays withheld for this reason. */
  failure(pid: number, operationId: string, error: unknown): string {
    const message = `ACTION_RECONCILIATION_FAILED: ${messageOf(error)}`
    this.#options.store.tellNew(pid, 'change', operationId, message)
    return 'ACTION_RECONCILIATION_FAILED'
  }

  /** None when it cannot be read: then other evidence decides. */
  arenaHistory(accountId: number): readonly ClassicArenaHistoryRow[] {
    try {
      return this.#options.settings.classicArena.history(accountId)
    } catch {
      return []
    }
  }
}
