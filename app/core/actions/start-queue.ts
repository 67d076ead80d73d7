import { randomUUID } from 'node:crypto'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { fits, INT32_MAX, integerIn, isRecord, oneOf, record, rule, textOf } from '../../shared/shape.ts'
import { stamp } from '../../shared/time.ts'
import type { ObservationStore } from '../observation/observation.ts'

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

type QueueIntent = Omit<QueueEntry, 'id' | 'enqueuedAt' | 'request'> & { request?: ActionRequest | null }

interface QueueReceipt {
  queued: true
  /** Its place in the account's line, from 1. */
  position: number
}

/** What the window is told of a start that waits. */
export type QueuedStart = QueueReceipt & Pick<ActionRun, 'action' | 'accountId'>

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

interface StartQueueOptions {
  store: ObservationStore
  now: () => number
  /** Starts what a request asks for. Throws its refusal. */
  start(request: ActionRequest): void
  /** Starts what the account's routine chooses. Throws its refusal. */
  startRoutine(identity: AccountIdentity): void
}

/** The starts that wait for their account, first in, first out. */
export class StartQueue {
  readonly #options: StartQueueOptions
  #entries: QueueEntry[] = []

  constructor(options: StartQueueOptions) {
    this.#options = options
  }

  enqueue({ request = null, ...facts }: QueueIntent): QueueReceipt {
    const asked = { ...facts, request }
    if (!fits(intent, asked) || (asked.kind === 'explicit' && !request))
      throw new Error('ACTION_REQUEST_INVALID: Invalid queue entry.')
    const entry = { id: randomUUID(), ...asked, request: structuredClone(request), enqueuedAt: this.#time() }
    this.#entries.push(entry)
    this.#record(entry, 'enqueued')
    return { queued: true, position: this.count(entry.accountId) }
  }

  count(accountId: number, kind: QueueEntry['kind'] | null = null): number {
    return this.#entries.filter(entry => entry.accountId === accountId && (kind ?? entry.kind) === entry.kind).length
  }

  /** Starts the next entry of an account that is free; the end of that run brings the next one. */
  drain(accountId: number): void {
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
    const { store, now, start, startRoutine } = this.#options
    const { pid, sessionId, accountId, request, label, enqueuedAt } = entry
    this.#remove(entry)
    try {
      if (request) start(request)
      else startRoutine({ pid, sessionId, accountId })
    } catch (error) {
      const message = messageOf(error)
      const isSameClient = store.clients.get(pid)?.sessionId === sessionId
      if (isSameClient && notYet.some(code => message.startsWith(code))) {
        // The first of its account again; other accounts have lines of their own.
        this.#entries.unshift(entry)
        return true
      }
      store.tell(pid, 'change', `Queued ${label} was not started: ${message}`)
      this.#record(entry, 'dropped', { reason: message, droppedAt: this.#time() })
      return false
    }
    const waitMs = Math.max(0, now() - Date.parse(enqueuedAt))
    this.#record(entry, 'dispatched', { dispatchedAt: this.#time(), waitMs })
    return true
  }

  #drop(isMeant: (entry: QueueEntry) => boolean, reason: string): void {
    for (const entry of this.#entries.filter(isMeant)) {
      this.#remove(entry)
      this.#options.store.tell(entry.pid, 'change', `Queued ${entry.label} was dropped: ${reason}.`)
      this.#record(entry, 'dropped', { reason, droppedAt: this.#time() })
    }
  }

  #remove(entry: QueueEntry): void {
    this.#entries = this.#entries.filter(one => one !== entry)
  }

  #time(): string {
    return stamp(this.#options.now())
  }

  #record(entry: QueueEntry, state: 'enqueued' | 'dispatched' | 'dropped', facts: object = {}): void {
    const { id: entryId, pid, sessionId, accountId, kind: queueKind, label, request, enqueuedAt } = entry
    const who = { entryId, pid, sessionId, accountId, queueKind, label, action: request?.action ?? null }
    this.#options.store.write({ kind: 'queue', ...who, state, enqueuedAt, ...facts })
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
