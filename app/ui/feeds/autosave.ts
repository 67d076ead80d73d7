import { messageOf } from '../../shared/message-of.ts'
import { isEqual } from './keep-equal.ts'
import { Listenable } from './listenable.ts'

export const AUTOSAVE_DELAY_MS = 600

/**
 * `saving` from the edit on, so that nobody closes the window on an unsaved one; `invalid` while the edits cannot be
 * saved as they are.
 */
type SaveProgress = 'idle' | 'saving' | 'saved' | 'error' | 'invalid'

export interface AutosaveState<Value> {
  /** The operator’s copy; null until the stored one is known. */
  edited: Value | null
  progress: SaveProgress
  error: string | null
}

interface AutosaveOptions<Value> {
  /** `changes` are the members that differ from what is stored. Answers with what is stored now. */
  save: (edited: Value, changes: Partial<Value>) => Promise<Value>
  isValid: (edited: Value) => boolean
}

/**
 * Saves what the operator edits, a moment after the last edit. Two copies are kept apart: answers and outside changes
 * renew the stored one and reach the edited one only where the operator did not edit.
 */
export class Autosave<Value extends object> extends Listenable<AutosaveState<Value>> {
  readonly #options: AutosaveOptions<Value>
  #stored: Value | null = null
  /** On its way to the store */
  #sent: Value | null = null
  #timer: ReturnType<typeof setTimeout> | undefined
  /** What the progress returns to when an edit is undone in time */
  #settled: 'idle' | 'saved' = 'idle'

  constructor(options: AutosaveOptions<Value>) {
    super({ edited: null, progress: 'idle', error: null })
    this.#options = options
  }

  readonly edit = (patch: Partial<Value>): void => {
    if (!this.state.edited) return
    const edited = { ...this.state.edited, ...patch }
    clearTimeout(this.#timer)
    if (this.#sent) this.#change({ edited })
    else this.#saveSoon(edited)
  }

  /** A change that was stored by somebody else, or the first reading. */
  takeIn(stored: Value): void {
    const edited = { ...stored, ...this.#changes(this.state.edited) }
    this.#stored = stored
    if (this.#sent || !isEqual(edited, stored)) this.#change({ edited })
    else this.#rest(edited)
  }

  /** Sends at once what is neither stored nor on its way. Nobody is left to hear of a failure. */
  flush(): void {
    clearTimeout(this.#timer)
    const edited = this.#valid()
    if (!edited || isEqual(edited, this.#sent ?? this.#stored) || !this.#options.isValid(edited)) return
    this.#save(edited).catch(failure => console.warn('The last change of a closed editor was not saved.', failure))
  }

  /** The operator’s copy without what cannot be saved: an emptied field keeps nothing else from it. */
  #valid(): Value | null {
    const { edited } = this.state
    const base = this.#sent ?? this.#stored
    if (!edited || !base || this.#options.isValid(edited)) return edited
    const changes = Object.entries(changesOf(edited, base))
    const valid = changes.filter(([name, value]) => this.#options.isValid({ ...base, [name]: value }))
    return { ...base, ...Object.fromEntries(valid) }
  }

  #saveSoon(edited: Value): void {
    if (isEqual(edited, this.#stored)) this.#rest(edited)
    else if (!this.#options.isValid(edited)) this.#change({ edited, progress: 'invalid', error: null })
    else {
      this.#change({ edited, progress: 'saving' })
      this.#timer = setTimeout(() => this.#send(), AUTOSAVE_DELAY_MS)
    }
  }

  /** Nothing to save: everything is as it was before the edit. */
  #rest(edited: Value): void {
    clearTimeout(this.#timer)
    this.#change({ edited, progress: this.#settled, error: null })
  }

  async #send(): Promise<void> {
    const sent = this.state.edited
    if (!sent) return
    const saving = this.#save(sent)
    this.#sent = sent
    try {
      const stored = await saving
      this.#stored = stored
      this.#settled = 'saved'
      this.#sent = null
      this.#saveNext({ ...stored, ...changesOf(this.state.edited, sent) })
    } catch (failure) {
      this.#sent = null
      const { edited } = this.state
      if (edited && !isEqual(edited, sent)) this.#saveNext(edited)
      else this.#change({ progress: 'error', error: messageOf(failure) })
    }
  }

  /** A closed editor has sent its last edit. Once more, it could undo what others have saved since. */
  #saveNext(edited: Value): void {
    if (this.hasListeners) this.#saveSoon(edited)
  }

  #save(edited: Value): Promise<Value> {
    return this.#options.save(edited, this.#changes(edited))
  }

  /** What is on its way may arrive or fail: an edit counts when it differs from either copy. */
  #changes(edited: Value | null): Partial<Value> {
    return { ...changesOf(edited, this.#stored), ...changesOf(edited, this.#sent) }
  }

  #change(change: Partial<AutosaveState<Value>>): void {
    this.renew({ ...this.state, ...change })
  }
}

function changesOf<Value extends object>(edited: Value | null, base: Value | null): Partial<Value> {
  if (!edited || !base) return {}
  const changed = Object.entries(edited).filter(([name, value]) => !isEqual(value, base[name as keyof Value]))
  return Object.fromEntries(changed) as Partial<Value>
}
