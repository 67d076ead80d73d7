import { useCallback, useEffect, useState } from 'react'
import type { PolicyName } from '../../shared/requests.ts'
import { AccountRecord, type Change, type RecordSource, type RecordState } from './account-record.ts'
import { useKeyed, useLatest } from './keyed.ts'
import { useListenable } from './listenable.ts'
import { onPolicySaved } from './policy-saves.ts'
import { Poll, untilNextTry } from './poll.ts'

export interface AccountPolicySource<Value, Patch> extends RecordSource<Value, Patch> {
  /** Absent while no account is known */
  accountId: number | null | undefined
  /** Names the client session that the account was read from */
  identity: string
  /** Whether the core would admit a request for the account now. What was read stays while it would not. */
  open: boolean
}

export interface AccountPolicyState<Value, Patch = Partial<Value>> extends RecordState<Value> {
  /** Answers whether it was saved. */
  update: (patch: Patch) => Promise<boolean>
  /** Saves a change of a control that stays usable during a save: it waits for its turn and shows meanwhile. */
  change: (change: Change<Value, Patch>) => Promise<boolean>
  /** Forgets the record and reads it again. */
  reload: () => void
  /** Where it is in Corvane’s data folder, for an operator who has to mend it */
  file: string
}

/** One settings record of one account for one view. Each view reads for itself; announcements keep them all alike. */
export function useAccountPolicy<Value, Patch = Partial<Value>>(
  source: AccountPolicySource<Value, Patch>,
): AccountPolicyState<Value, Patch> {
  const { accountId, identity, open, policy } = source
  const [reading, setReading] = useState(0)
  const latest = useLatest(source)
  // Answers that were meant for another account, session or reading reach nobody.
  const record = useKeyed(
    `${accountId}:${identity}:${policy}:${reading}`,
    () => new AccountRecord(accountId ?? 0, () => latest.current),
  )

  const state = useListenable(record)
  const wanted = open && accountId != null
  // A change that failed for the engine's copy alone may be stored all the same: what is shown could be old.
  const isUnread = state.value === null || isOnlyCopy(state.error)
  useEffect(() => {
    if (!wanted || !isUnread) return
    // A file can be held for a moment, and the game unread: that is no reason to leave the settings closed.
    const poll = new Poll({ read: () => record.load(), adopt: () => {}, fail: () => {}, every: untilNextTry })
    return () => poll.stop()
  }, [record, wanted, isUnread])
  useEffect(() => {
    if (accountId != null) return onPolicySaved(record.adoptAnnouncement)
  }, [record, accountId])
  useEffect(() => {
    addEventListener('beforeunload', record.flush)
    return () => removeEventListener('beforeunload', record.flush)
  }, [record])

  const update = useCallback(async (patch: Patch) => latest.current.open && record.update(patch), [record, latest])
  const change = useCallback(
    async (change: Change<Value, Patch>) => latest.current.open && record.change(change),
    [record, latest],
  )
  const reload = useCallback(() => setReading(count => count + 1), [])
  return { ...state, update, change, reload, file: fileOf(policy, accountId) }
}

/**
 * The engine reads a copy of some settings, which stands beside their file. When only that is in trouble, the settings
 * themselves are sound.
 */
export function isOnlyCopy(error: string | null): boolean {
  return error?.includes('_POLICY_PUBLISH_FAILED: ') ?? false
}

const PLAINLY_NAMED: PolicyName[] = ['campaign-team', 'gear-sell', 'run-order']

function fileOf(policy: PolicyName, accountId: number | null | undefined): string {
  if (policy === 'daily') return 'daily-policy.sqlite'
  return `${policy}/${accountId}${PLAINLY_NAMED.includes(policy) ? '' : '.settings'}.json`
}
