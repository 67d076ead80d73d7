import { startTransition, useEffect, useMemo, useState } from 'react'
import type { ActionJournalSnapshot, ActionRun } from '../../shared/actions.ts'
import { keepEqual } from './keep-equal.ts'
import { Poll } from './poll.ts'

export interface ActionRuns {
  /** In the order of the journal. A run stays the same object until it changes. */
  runs: ActionRun[]
  bridgeError: string | null
}

/** The runs of the action journal. The root view holds the only one. */
export function useActionRuns(): ActionRuns {
  const [runs, setRuns] = useState<ActionRun[]>([])
  const [bridgeError, setBridgeError] = useState<string | null>(null)
  useEffect(() => {
    let version: number | null = null
    let current: ActionRun[] = []
    const poll = new Poll({
      read: () => window.api.getActionsSnapshot(version),
      adopt(reply) {
        version = reply.version
        setBridgeError(null)
        current = renewRuns(current, reply)
        startTransition(() => setRuns(current))
      },
      fail: setBridgeError,
    })
    return () => poll.stop()
  }, [])
  return useMemo(() => ({ runs, bridgeError }), [runs, bridgeError])
}

export function renewRuns(old: ActionRun[], reply: ActionJournalSnapshot): ActionRun[] {
  if (!reply.changed) return old
  const known = new Map(old.map(run => [run.id, run]))
  if ('runs' in reply) return reply.runs.map(run => keepEqual(known.get(run.id), run))
  for (const id of reply.removed) known.delete(id)
  for (const run of reply.upserted) known.set(run.id, run)
  return [...known.values()]
}
