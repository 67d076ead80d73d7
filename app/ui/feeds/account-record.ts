import { messageOf } from '../../shared/message-of.ts'
import type { PolicyName, PolicySavedAnnouncement } from '../../shared/requests.ts'
import { Listenable } from './listenable.ts'
import { isNotAvailable } from './window-api.ts'

export interface RecordState<Value> {
  /** Null until it was read. After a failed save the last good value stays. */
  value: Value | null
  error: string | null
  /** A save is under way. */
  busy: boolean
}

export interface RecordSource<Value, Patch> {
  /** The name under which saves of the record are announced */
  policy: PolicyName
  load: (accountId: number) => Promise<Value>
  /** Answers with what is stored now, or with nothing when it did not save. */
  save: (accountId: number, patch: Patch) => Promise<Value | undefined>
  /** The record in an announced value; undefined when it concerns something else. */
  notification?: (announced: unknown) => Value | undefined
}

/**
 * One settings record of one account, read once and then kept in step with every other view of it. What the core
 * announces is newer than whatever was asked for before.
 */
export class AccountRecord<Value, Patch> extends Listenable<RecordState<Value>> {
  readonly #accountId: number
  readonly #source: () => RecordSource<Value, Patch>
  #announcements = 0

  /** The source is asked for anew each time, so that its functions may change. */
  constructor(accountId: number, source: () => RecordSource<Value, Patch>) {
    super({ value: null, error: null, busy: false })
    this.#accountId = accountId
    this.#source = source
  }

  async load(): Promise<void> {
    const overtaken = this.#watchAnnouncements()
    try {
      const value = await this.#source().load(this.#accountId)
      if (!overtaken()) this.#change({ value, error: null })
    } catch (failure) {
      // A record that this build does not keep stays unread.
      if (!overtaken() && !isNotAvailable(failure)) this.#change({ error: messageOf(failure) })
    }
  }

  /** Whether it was saved. Nothing happens before the record was read, nor while another save is under way. */
  async update(patch: Patch): Promise<boolean> {
    if (this.state.value === null || this.state.busy) return false
    const overtaken = this.#watchAnnouncements()
    this.#change({ busy: true, error: null })
    try {
      const value = await this.#source().save(this.#accountId, patch)
      this.#change(value === undefined || overtaken() ? { busy: false } : { busy: false, value })
      return true
    } catch (failure) {
      this.#change({ busy: false, error: messageOf(failure) })
      return false
    }
  }

  readonly adoptAnnouncement = ({ accountId, policy, value }: PolicySavedAnnouncement): void => {
    const source = this.#source()
    if (accountId !== this.#accountId || policy !== source.policy) return
    const announced = source.notification ? source.notification(value) : (value as Value)
    if (announced === undefined) return
    this.#announcements++
    this.#change({ value: announced, error: null })
  }

  #watchAnnouncements(): () => boolean {
    const known = this.#announcements
    return () => known !== this.#announcements
  }

  #change(change: Partial<RecordState<Value>>): void {
    this.renew({ ...this.state, ...change })
  }
}
