import { useMemo } from 'react'
import type { ActionJournalSnapshot, ActionRun } from '../../shared/action-runs.ts'
import { keepEqual } from './keep-equal.ts'
import { useVersioned } from './versioned.ts'

export interface ActionRuns {
  /** In the order of the journal. A run stays the same object until it changes. */
  runs: ActionRun[]
  bridgeError: string | null
}

const NO_RUNS: ActionRun[] = []

/** The runs of the action journal. The root view holds the only one. */
export function useActionRuns(): ActionRuns {
  const { value: runs, bridgeError } = useVersioned(NO_RUNS, readRuns, renewRuns)
  return useMemo(() => ({ runs, bridgeError }), [runs, bridgeError])
}

function readRuns(sinceVersion: number | null): Promise<ActionJournalSnapshot> {
  return window.api.getActionsSnapshot(sinceVersion)
}

export function renewRuns(old: ActionRun[], reply: ActionJournalSnapshot): ActionRun[] {
  if (!reply.changed) return old
  const known = new Map(old.map(run => [run.id, run]))
  if ('runs' in reply) return reply.runs.map(run => keepEqual(known.get(run.id), run))
  for (const id of reply.removed) known.delete(id)
  for (const run of reply.upserted) known.set(run.id, run)
  return [...known.values()]
}
