import type { LiveArenaHistoryEntry } from '../../shared/live-arena-history.ts'
import { messageOf } from '../../shared/message-of.ts'
import { stamp } from '../../shared/time.ts'
import { type Advance, type AdvanceFacts, advance } from './journal-advance.ts'
import type { SessionRecords } from './session-files.ts'
import { emptyRecord, type LiveArenaRecord, MAX_HISTORY } from './session-record.ts'

/** Answers the very record given when there is nothing to save. */
type Change = (record: LiveArenaRecord) => LiveArenaRecord

interface HandedOut {
  /** The record that reserves the step, as text. */
  reserved: string
  /** The record without it. */
  kept: LiveArenaRecord
}

export const NOT_SAVED = 'Live Arena session checkpoint failed'

/**
 * The journal of every account's ranked matches. Each operation reads the record, decides, and saves it before it
 * answers, so that a step that was handed out stays reserved whatever happens next.
 */
export class LiveArenaSession {
  readonly #records: SessionRecords
  /** The last step of each account. */
  readonly #handedOut = new Map<number, HandedOut>()

  constructor(records: SessionRecords) {
    this.#records = records
  }

  inspect(accountId: number): LiveArenaRecord | null {
    return this.#records.read(accountId)
  }

  /** Why the account's record can't be read, and which file that is; null when it can. */
  damageOf(accountId: number): string | null {
    try {
      this.inspect(accountId)
      return null
    } catch (error) {
      return `${this.#records.fileOf(accountId)} in Corvane’s data folder (${messageOf(error)})`
    }
  }

  /** The newest matches first. */
  recentHistory(accountId: number): LiveArenaHistoryEntry[] {
    const days = Object.entries(this.inspect(accountId)?.days ?? {}).sort(([one], [other]) => (one < other ? 1 : -1))
    const entries = days.flatMap(([dayKey, { matches, results }]) =>
      matches.toReversed().map((matchId): LiveArenaHistoryEntry => {
        const result = results?.[matchId]
        if (!result) return { matchId, dayKey, outcome: null, observedAt: null }
        const { outcome, observedAtMs, draft, questCredits } = result
        const observedAt = stamp(observedAtMs)
        return { matchId, dayKey, outcome, observedAt, ...(draft && { draft }), ...(questCredits && { questCredits }) }
      }),
    )
    return entries.slice(0, MAX_HISTORY)
  }

  /** Decides on one sample. A step is reserved only when it is to be taken. */
  advance(accountId: number, facts: Omit<AdvanceFacts, 'record'>, { preview = false, dispatch = false } = {}): Advance {
    const record = this.#recordOf(accountId)
    const decision = advance({ ...facts, record })
    if (preview) return decision
    const { action, kept, next } = decision
    const isSaved =
      action && dispatch ? this.#handOut(accountId, kept, next) : kept === record || this.#save(accountId, kept)
    return isSaved ? decision : { kind: 'hold', reason: NOT_SAVED, kept: record, next: record }
  }

  /** False when the change could not be saved. */
  update(accountId: number, change: Change): boolean {
    const record = this.#recordOf(accountId)
    const next = change(record)
    return next === record || this.#save(accountId, next)
  }

  /** Reserves a step that needs no decision on the match. False when it was taken before, or could not be saved. */
  reserve(accountId: number, change: Change): boolean {
    const record = this.#recordOf(accountId)
    const next = change(record)
    return next !== record && this.#handOut(accountId, record, next)
  }

  /** Takes the last step back, because its run was never started. False when the match has gone on since. */
  putBack(accountId: number): boolean {
    const step = this.#handedOut.get(accountId)
    if (!step || JSON.stringify(this.inspect(accountId)) !== step.reserved) return false
    this.#handedOut.delete(accountId)
    return this.#save(accountId, step.kept)
  }

  #recordOf(accountId: number): LiveArenaRecord {
    return this.inspect(accountId) ?? emptyRecord(accountId)
  }

  #handOut(accountId: number, kept: LiveArenaRecord, next: LiveArenaRecord): boolean {
    this.#handedOut.delete(accountId)
    if (next === kept) return true
    if (!this.#save(accountId, next)) return false
    this.#handedOut.set(accountId, { reserved: JSON.stringify(next), kept })
    return true
  }

  #save(accountId: number, record: LiveArenaRecord): boolean {
    try {
      this.#records.save(accountId, record)
      return true
    } catch (error) {
      console.error(`Live Arena record of account ${accountId} not saved: ${messageOf(error)}`)
      return false
    }
  }
}
