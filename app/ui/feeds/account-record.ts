import { messageOf } from '../../shared/message-of.ts'
import type { PolicyName, PolicySavedAnnouncement } from '../../shared/requests.ts'
import { Listenable } from './listenable.ts'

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
  /** Answers with what is stored now, or with nothing when it did not save. Absent where others save. */
  save?: (accountId: number, patch: Patch) => Promise<Value | undefined>
  /** The record in an announced value; undefined when it concerns something else. */
  notification?: (announced: unknown) => Value | undefined
}

/** What a change makes of the record, as it is by then */
export type Change<Value, Patch = Partial<Value>> = (record: Value) => Patch

/**
 * One settings record of one account, read once and then kept in step with every other view of it. What the core
 * announces is newer than whatever was asked for before.
 */
export class AccountRecord<Value, Patch> extends Listenable<RecordState<Value>> {
  readonly #accountId: number
  readonly #source: () => RecordSource<Value, Patch>
  #announcements = 0
  #stored: Value | null = null
  #saving: Promise<unknown> = Promise.resolve()
  /** Changes that are being saved, and those that wait for it */
  #sent: Patch | null = null
  #waiting: Change<Value, Patch>[] = []
  #next: Promise<boolean> | undefined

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
      if (!overtaken()) this.#adopt(value, { error: null })
    } catch (failure) {
      // Read again after a save that may have been stored, it could differ from what was known.
      if (!overtaken()) this.#adopt(null, { error: messageOf(failure) })
    }
  }

  /** Whether it was saved. Nothing happens before the record was read, nor while another save is under way. */
  async update(patch: Patch): Promise<boolean> {
    if (this.#stored === null || this.state.busy) return false
    const saving = this.#save(patch)
    this.#saving = saving
    return saving
  }

  /**
   * For controls that stay usable during a save. The change shows at once, waits for the save under way, and is then
   * put into the record that came back. Answers whether it was saved.
   */
  readonly change = (change: Change<Value, Patch>): Promise<boolean> => {
    this.#waiting.push(change)
    this.#change({})
    // Whatever else is changed until then goes along.
    this.#next ??= this.#saveWaiting()
    return this.#next
  }

  /** For a page that is left: what waits for its turn is sent at once. The core keeps to the order. */
  readonly flush = (): void => {
    const changes = this.#waiting.splice(0)
    if (this.#stored === null || changes.length === 0) return
    void this.#source().save?.(this.#accountId, patchOf({ ...this.#stored, ...this.#sent }, changes))
  }

  async #saveWaiting(): Promise<boolean> {
    do await this.#saving
    while (this.state.busy)
    this.#next = undefined
    const changes = this.#waiting
    this.#waiting = []
    if (this.#stored === null) return false
    const patch = patchOf(this.#stored, changes)
    if (Object.keys(patch as object).length === 0) return true
    this.#sent = patch
    return this.update(patch)
  }

  async #save(patch: Patch): Promise<boolean> {
    const overtaken = this.#watchAnnouncements()
    this.#change({ busy: true, error: null })
    try {
      const value = await this.#source().save?.(this.#accountId, patch)
      this.#sent = null
      this.#adopt(value === undefined || overtaken() ? this.#stored : value, { busy: false })
      return true
    } catch (failure) {
      this.#sent = null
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
    this.#adopt(announced, { error: null })
  }

  #watchAnnouncements(): () => boolean {
    const known = this.#announcements
    return () => known !== this.#announcements
  }

  #adopt(stored: Value | null, change: Partial<RecordState<Value>>): void {
    this.#stored = stored
    this.#change(change)
  }

  #change(change: Partial<RecordState<Value>>): void {
    this.renew({ ...this.state, ...change, value: this.#shown() })
  }

  /** What is stored, with the changes that are not stored yet */
  #shown(): Value | null {
    if (this.#stored === null || (this.#sent === null && this.#waiting.length === 0)) return this.#stored
    const record = { ...this.#stored, ...this.#sent }
    return { ...record, ...patchOf(record, this.#waiting) }
  }
}

/** All changes in one, each made for what the earlier ones leave */
export function patchOf<Value, Patch>(record: Value, changes: Iterable<Change<Value, Patch>>): Patch {
  const patch = {} as Patch & object
  for (const change of changes) Object.assign(patch, change({ ...record, ...patch }))
  return patch
}
