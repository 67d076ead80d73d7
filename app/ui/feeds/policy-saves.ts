import type { PolicyName, PolicyRecords, PolicySavedAnnouncement } from '../../shared/requests.ts'

type Listener = (saved: PolicySavedAnnouncement) => void

const views = new Set<Listener>()

/** Calls back with every save that the core announces, and with those that another view of this window has made. */
export function onPolicySaved(listener: Listener): () => void {
  const leave = window.api.onPolicySaved(listener)
  views.add(listener)
  return () => {
    leave()
    views.delete(listener)
  }
}

/** For saves that the core may not announce. Another view may show any part of the record, and needs it whole. */
export function tellOtherViews<Name extends PolicyName>(
  accountId: number,
  policy: Name,
  value: PolicyRecords[Name],
): void {
  for (const listener of views) listener({ accountId, policy, value })
}
