import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { ClientBindings } from '../observation/client-binding.ts'

/** The client whose observer is asked how an account stands in an area. */
export interface AreaStatusClient {
  pid: number
  port: number
  sessionId: string
  /** Changes whenever a run of the action ends for the account; only when an action was named. */
  settlement?: string
}

/** What is asked of the action manager. */
export interface SettledRuns {
  /** The newest last. */
  list(): ActionRun[]
  /** Another one for each bot session of the account. */
  botSession(accountId: number): string
}

type FindAreaStatusClient = (accountId: number, action?: ActionName) => AreaStatusClient | null

/** The window names only an account; the core picks the observer from its own fresh reads. */
export function createAreaStatusClientSearch(bindings: ClientBindings, actions: SettledRuns): FindAreaStatusClient {
  return function findAreaStatusClient(accountId, action) {
    const found = bindings.find(accountId)
    if (!found) return null
    const { pid, sessionId } = found.identity
    const client = { pid, port: found.port, sessionId }
    if (!action) return client
    const run = actions.list().findLast(one => {
      const isSettled = one.action === action && one.finishedAt !== null
      return isSettled && one.accountId === accountId && one.pid === pid && one.sessionId === sessionId
    })
    return { ...client, settlement: `${actions.botSession(accountId)}:${run?.id ?? ''}` }
  }
}

export function isSameClient(one: AreaStatusClient, other: AreaStatusClient | null): boolean {
  return one.pid === other?.pid && one.port === other.port && one.sessionId === other.sessionId
}
