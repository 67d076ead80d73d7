import { useMemo } from 'react'
import type { ActionJournalSnapshot, ActionRun } from '../../shared/action-runs.ts'
import { sameOrder } from '../pieces/reorder/order.ts'
import { keepEqual } from './keep-equal.ts'
import { useVersioned } from './versioned.ts'

interface Journal {
  /** In the order of the journal. A run stays the same object until it changes. */
  runs: ActionRun[]
  /** Newest first. An account keeps its list until one of its runs changes. */
  byAccount: Partial<Record<number, ActionRun[]>>
}

export interface ActionRuns extends Journal {
  bridgeError: string | null
}

const NO_RUNS: Journal = { runs: [], byAccount: {} }

/** The runs of the action journal. The root view holds the only one. */
export function useActionRuns(): ActionRuns {
  const { value: journal, bridgeError } = useVersioned(NO_RUNS, readRuns, renewJournal)
  return useMemo(() => ({ ...journal, bridgeError }), [journal, bridgeError])
}

function readRuns(sinceVersion: number | null): Promise<ActionJournalSnapshot> {
  return window.api.getActionsSnapshot(sinceVersion)
}

export function renewJournal(old: Journal, reply: ActionJournalSnapshot): Journal {
  const runs = renewRuns(old.runs, reply)
  if (runs === old.runs) return old
  const byAccount: Journal['byAccount'] = Object.groupBy(runs.toReversed(), run => run.accountId)
  for (const [id, own] of Object.entries(byAccount)) {
    const known = old.byAccount[Number(id)]
    if (known && own && sameOrder(known, own)) byAccount[Number(id)] = known
  }
  return { runs, byAccount }
}

function renewRuns(old: ActionRun[], reply: ActionJournalSnapshot): ActionRun[] {
  if (!reply.changed) return old
  const known = new Map(old.map(run => [run.id, run]))
  if ('runs' in reply) return reply.runs.map(run => keepEqual(known.get(run.id), run))
  for (const id of reply.removed) known.delete(id)
  for (const run of reply.upserted) known.set(run.id, run)
  return [...known.values()]
}
