import { useEffect } from 'react'
import { type AccountPolicySource, useAccountPolicy } from './account-policy.ts'
import { Autosave, type AutosaveState } from './autosave.ts'
import { useKeyed } from './keyed.ts'
import { useListenable } from './listenable.ts'
import { tellOtherViews } from './policy-saves.ts'

interface AutosavedPolicySource<Value extends object> extends Omit<AccountPolicySource<Value, never>, 'save'> {
  /** Sends the whole record or only what changed, as its store wants it. */
  save: (accountId: number, edited: Value, changes: Partial<Value>) => Promise<Value | undefined>
  isValid?: (edited: Value) => boolean
}

export interface AutosavedPolicy<Value> extends AutosaveState<Value> {
  edit: (patch: Partial<Value>) => void
  /** Why there is nothing to edit */
  loadError: string | null
  reload: () => void
}

/**
 * One settings record of one account for an editor that saves by itself. Saves of others, such as the switch of the
 * area on the Run order board, are taken in. What is still unsaved when the editor closes is sent then.
 */
export function useAutosavedPolicy<Value extends object>(source: AutosavedPolicySource<Value>): AutosavedPolicy<Value> {
  const { accountId, identity, policy, save, isValid = () => true } = source
  const record = useAccountPolicy<Value, never>({ ...source, save: () => Promise.resolve(undefined) })
  // Edits belong to the account that they were made for.
  const autosave = useKeyed(
    `${accountId}:${identity}`,
    () => new Autosave<Value>({ save: (edited, changes) => saveForAll(accountId ?? 0, edited, changes), isValid }),
  )
  async function saveForAll(accountId: number, edited: Value, changes: Partial<Value>) {
    const value = await save(accountId, edited, changes)
    if (value) tellOtherViews({ accountId, policy, value })
    return value
  }
  useEffect(() => () => autosave.flush(), [autosave])
  useEffect(() => {
    if (record.value) autosave.takeIn(record.value)
  }, [autosave, record.value])

  const state = useListenable(autosave)
  return { ...state, edit: autosave.edit, loadError: record.error, reload: record.reload }
}
