import { useEffect, useState } from 'react'
import type { AccountPolicyState } from '../../feeds/account-policy.ts'
import { type Change, patchOf } from '../../feeds/account-record.ts'

type Changes<Value> = ReadonlyMap<string | number, Change<Value>>

/**
 * For controls that save at once and stay usable meanwhile. A choice that is made during a save waits for its reply, is
 * put into what that brought, and only the last one of each control is sent. What was refused is forgotten.
 */
export function useEagerChanges<Value extends object>(
  policy: Pick<AccountPolicyState<Value>, 'value' | 'busy' | 'update'>,
) {
  const { value, busy, update } = policy
  const [waiting, setWaiting] = useState<Changes<Value>>(new Map())
  const [sent, setSent] = useState<Changes<Value>>(new Map())

  useEffect(() => {
    if (busy || !value || waiting.size === 0) return
    setSent(waiting)
    setWaiting(new Map())
    void update(patchOf(value, waiting.values())).then(() =>
      setSent(current => (current === waiting ? new Map() : current)),
    )
  }, [busy, value, waiting, update])

  return {
    /** What the controls show */
    shown: value && withChanges(waiting, withChanges(sent, value)),
    change: (control: string | number, change: Change<Value>) =>
      setWaiting(current => new Map([...current, [control, change]])),
  }
}

function withChanges<Value extends object>(changes: Changes<Value>, value: Value): Value {
  return { ...value, ...patchOf(value, changes.values()) }
}
