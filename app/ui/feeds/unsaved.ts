import { useEffect, useState } from 'react'
import { rule, type Shape } from '../../shared/shape.ts'
import { isEqual } from './keep-equal.ts'
import { keep, readKept } from './kept.ts'
import { Listenable, useListenable } from './listenable.ts'

/** A number in a draft: as it stands in its field, also emptied or out of bounds. */
export const typedNumber = rule<number>('a number', value => typeof value === 'number')

/**
 * What operators have begun to edit, and neither saved nor taken back. It belongs to the account, whichever client shows
 * that, and outlives the editor and the page: whoever opens it again goes on from there.
 */
export class Drafts<Value> {
  readonly #name: string
  readonly #shape: Shape<Value>
  readonly #drafts = new Map<string, Draft<Value>>()

  /** The name tells them from the drafts of other editors. What an earlier page left counts only in this shape. */
  constructor(name: string, shape: Shape<Value>) {
    this.#name = name
    this.#shape = shape
  }

  /** `part` tells several drafts of one account apart. */
  of(accountId: number | null | undefined, part = ''): Draft<Value> {
    const key = `corva-unsaved:${this.#name}:${accountId}:${part}`
    const draft = this.#drafts.get(key) ?? new Draft(key, this.#shape)
    this.#drafts.set(key, draft)
    return draft
  }
}

/** Null while nothing is edited */
class Draft<Value> extends Listenable<Value | null> {
  readonly #key: string

  constructor(key: string, shape: Shape<Value>) {
    super(readKept(key, shape))
    this.#key = key
  }

  override renew(edited: Value | null): void {
    super.renew(edited)
    keep(this.#key, edited)
  }
}

export interface Unsaved<Value> {
  /** What the editor shows; null until the stored value is known. */
  shown: Value | null
  edit: (patch: Partial<Value>) => void
  isChanged: boolean
  /** The last edit is stored. */
  isSaved: boolean
  /** Answers whether something was saved. */
  save: () => Promise<boolean>
  /** Goes back to what is stored. */
  discard: () => void
}

/**
 * For an editor with a Save button. Up to the first edit it shows what is stored, and so every save of others; from
 * then on the operator’s own copy, until it is saved or discarded.
 */
export function useUnsaved<Value extends object>(
  draft: Draft<Value>,
  stored: Value | null,
  store: (edited: Value) => Promise<boolean>,
): Unsaved<Value> {
  const edited = useListenable(draft)
  const [progress, setProgress] = useState<'idle' | 'saving' | 'saved'>('idle')
  const isChanged = edited !== null && stored !== null && !isEqual(edited, stored)
  const isStored = edited !== null && stored !== null && !isChanged
  useEffect(() => {
    // A window that dies right after a save still finds the draft. It would hide what others save from now on.
    if (isStored && progress !== 'saving') draft.renew(null)
  }, [draft, isStored, progress])
  return {
    shown: stored && (edited ?? stored),
    isChanged,
    // What is stored is known a moment before the save has its answer.
    isSaved: progress !== 'idle' && !isChanged,
    edit(patch) {
      const current = draft.state ?? stored
      if (!current) return
      const next = { ...current, ...patch }
      // What was undone by hand is no draft: the saves of others show again. The one under way would bring it back.
      draft.renew(progress !== 'saving' && isEqual(next, stored) ? null : next)
    },
    async save() {
      if (!isChanged || progress === 'saving') return false
      setProgress('saving')
      const isSaved = await store(edited)
      setProgress(isSaved ? 'saved' : 'idle')
      // An edit that was made meanwhile is still unsaved.
      if (isEqual(draft.state, isSaved ? edited : stored)) draft.renew(null)
      return isSaved
    },
    discard: () => draft.renew(null),
  }
}
