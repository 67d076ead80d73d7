import type { RoutineSelection, RoutineStatus, RoutineTaskRow } from '../../shared/routine.ts'

/** What the routine chose, and after it what it passed over */
export function selectionRows(status: RoutineStatus | null): RoutineTaskRow[] {
  const selection = status?.selection
  return selection ? [selection, ...selection.skipped] : []
}

/** The part of the selection that concerns some of the actions. */
export function selectionForActions(status: RoutineStatus | null, actions: string[]): RoutineTaskRow | null {
  return selectionRows(status).find(({ action }) => actions.includes(action)) ?? null
}

export function routineSelectionText(row: RoutineTaskRow & Pick<RoutineSelection, 'progress'>): string {
  if (row.state === 'ready') return `Routine: ready — ${row.progress ?? 'progress unread'}`
  const word = row.state === 'complete' ? 'complete (no-op)' : 'refused'
  return `Routine: ${word} — ${row.cause ?? 'no cause reported'}`
}
