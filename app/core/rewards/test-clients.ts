import type { ActionRun } from '../../shared/action-runs.ts'
import type { ObservedClientView } from '../../shared/observation.ts'
import type { ViewIdentity } from '../../shared/snapshot/snapshot.ts'
import { type Shown, sampleOf } from '../reconciliation/test-operations.ts'
import { testRun } from '../runs/test-runs.ts'

export const HOME = ['VillageContext', 'VillageHUDContext']

export interface ClientParts extends Omit<Shown, 'Views'> {
  accountId?: number
  sessionId?: string
  /** In front of the player. */
  screens?: string[]
  /** Rows as the game keeps them of closed screens, too. */
  Views?: ViewIdentity[]
}

export function view(ContextClass: string, parts: Partial<ViewIdentity> = {}): ViewIdentity {
  return { Key: 1, State: 1, Visibility: 1, ContextClass, GrimForestChestRewardType: null, ...parts }
}

/** A client that stands idle at its Bastion at noon. */
export function clientOf(parts: ClientParts = {}): ObservedClientView {
  const { pid = 1, accountId = pid * 10, sessionId = `session-${pid}`, screens = HOME, account, ...shown } = parts
  const Views = screens.map(screen => view(screen))
  const snapshot = sampleOf({ Views, ...shown, pid, account: { AccountId: accountId, ...account } })
  const result = { ok: true, snapshot } as const
  const nothing = {
    error: null,
    port: null,
    inFlight: false,
    events: [],
    dailyKeyUsage: null,
    dailyLiveArenaWins: null,
  }
  return { pid, phase: 'attached', sessionId, result, sampledAt: snapshot.captured_utc, ...nothing }
}

/** A run of the account on pid 1 that has ended. */
export function endedRun(action: ActionRun['action'], finishedAt: string, parts: Partial<ActionRun> = {}): ActionRun {
  const who = { accountId: 10, pid: 1, sessionId: 'session-1' }
  return testRun({ ...who, action, status: 'succeeded', startedAt: finishedAt, finishedAt, exitCode: 0, ...parts })
}
