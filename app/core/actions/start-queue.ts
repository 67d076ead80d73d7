import { randomUUID } from 'node:crypto'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import { fits, INT32_MAX, integerIn, isRecord, oneOf, record, rule, textOf } from '../../shared/shape.ts'
import type { ActionManager } from './actions.ts'

/** What an account is to start as soon as it is free: a request of the window, or whatever its routine chooses then. */
interface QueueEntry {
  id: string
  pid: number
  sessionId: string
  accountId: number
  kind: 'explicit' | 'routine'
  /** Null for the routine. */
  request: ActionRequest | null
  /** What events call it. */
  label: string
  enqueuedAt: string
}

export type QueueIntent = Omit<QueueEntry, 'id' | 'enqueuedAt' | 'request'> & { request?: ActionRequest | null }

export interface QueueReceipt {
  queued: true
  /** Its place in the account's line, from 1. */
  position: number
}

const filled = textOf(1, Number.POSITIVE_INFINITY)
const intent = record({
  pid: integerIn(1, INT32_MAX),
  sessionId: filled,
  accountId: integerIn(1),
  kind: oneOf('explicit', 'routine'),
  request: rule<ActionRequest | null>('a request or null', value => value === null || isRecord(value)),
  label: filled,
})

/** Refusals after which an entry keeps its place, for as long as its client is the same. */
const notYet = [
  'ACTION_ACCOUNT_BUSY',
  'DAILY_ROUTINE_ACCOUNT_BUSY',
  'ACTION_IDENTITY_UNAVAILABLE',
  'ACTION_RESTART_READ_PENDING',
  'DAILY_POLICY_SAMPLE_STALE',
]

/** The starts that wait for their account, first in, first out. */
export class StartQueue {
  readonly #manager: ActionManager
  #entries: QueueEntry[] = []

  constructor(manager: ActionManager) {
    this.#manager = manager
  }

  enqueue({ request = null, ...facts }: QueueIntent): QueueReceipt {
    const asked = { ...facts, request }
    if (!fits(intent, asked) || (asked.kind === 'explicit' && !request))
      throw new Error('ACTION_REQUEST_INVALID: Invalid queue entry.')
    const entry = { id: randomUUID(), ...asked, request: structuredClone(request), enqueuedAt: this.#manager.time() }
    this.#entries.push(entry)
    this.#record(entry, 'enqueued')
    return { queued: true, position: this.count(entry.accountId) }
  }

  count(accountId: number, kind: QueueEntry['kind'] | null = null): number {
    return this.#entries.filter(entry => entry.accountId === accountId && (kind ?? entry.kind) === entry.kind).length
  }

  /** Starts the account's next entry if the account is free; the end of that run brings the next one. */
  drain(accountId: number, pid: number): void {
    if (!this.#manager.freeClient(accountId, pid) || this.#manager.collectPendingRewards(accountId, pid)) return
    for (const entry of this.#entries.filter(one => one.accountId === accountId)) if (this.#dispatch(entry)) return
  }

  drop(accountId: number, reason: string): void {
    this.#drop(entry => entry.accountId === accountId, reason)
  }

  dropAll(reason: string): void {
    this.#drop(() => true, reason)
  }

  /** Drops what asks once more for what a run left open. The routine will leave that out by itself. */
  dropForRun(run: ActionRun, reason: string): void {
    this.#drop(({ accountId, request }) => accountId === run.accountId && isSameWork(request, run), reason)
  }

  /** False when the entry was dropped, so that the next one may try. */
  #dispatch(entry: QueueEntry): boolean {
    const manager = this.#manager
    const { pid, sessionId, accountId, request, label, enqueuedAt } = entry
    this.#remove(entry)
    try {
      if (request) manager.start(request)
      else if (manager.routine) manager.routine.start({ pid, sessionId, accountId })
      else throw new Error('DAILY_ROUTINE_UNAVAILABLE: no routine dispatcher is wired into this ActionManager.')
    } catch (error) {
      const message = messageOf(error)
      const isSameClient = manager.store.clients.get(pid)?.sessionId === sessionId
      if (isSameClient && notYet.some(code => message.startsWith(code))) {
        // The first of its account again; other accounts have lines of their own.
        this.#entries.unshift(entry)
        return true
      }
      manager.tell(pid, 'change', `Queued ${label} was not started: ${message}`)
      this.#record(entry, 'dropped', { reason: message, droppedAt: manager.time() })
      return false
    }
    const waitMs = Math.max(0, manager.now() - Date.parse(enqueuedAt))
    this.#record(entry, 'dispatched', { dispatchedAt: manager.time(), waitMs })
    return true
  }

  #drop(isMeant: (entry: QueueEntry) => boolean, reason: string): void {
    for (const entry of this.#entries.filter(isMeant)) {
      this.#remove(entry)
      this.#manager.tell(entry.pid, 'change', `Queued ${entry.label} was dropped: ${reason}.`)
      this.#record(entry, 'dropped', { reason, droppedAt: this.#manager.time() })
    }
  }

  #remove(entry: QueueEntry): void {
    this.#entries = this.#entries.filter(one => one !== entry)
  }

  #record(entry: QueueEntry, state: 'enqueued' | 'dispatched' | 'dropped', facts: object = {}): void {
    const { id: entryId, pid, sessionId, accountId, kind: queueKind, label, request, enqueuedAt } = entry
    const who = { entryId, pid, sessionId, accountId, queueKind, label, action: request?.action ?? null }
    this.#manager.store.write({ kind: 'queue', ...who, state, enqueuedAt, ...facts })
  }
}

/** Whether the request may aim at what the run worked on. */
function isSameWork(request: ActionRequest | null, run: ActionRun): boolean {
  if (request?.action !== run.action) return false
  if (!run.operationId) return true
  const { questId, targetKey = questId && `quest:${questId}`, targetStageId } = request
  const isOtherKey = Boolean(targetKey) && targetKey !== run.targetKey
  const isOtherStage = targetStageId !== undefined && run.targetStageId != null && targetStageId !== run.targetStageId
  return !isOtherKey && !isOtherStage
}
