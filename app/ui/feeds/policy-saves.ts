import type { PolicySavedAnnouncement } from '../../shared/requests.ts'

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

/** The core announces no save that an editor makes by itself. */
export function tellOtherViews(saved: PolicySavedAnnouncement): void {
  for (const listener of views) listener(saved)
}
