import type { RoutineSelection, RoutineStatus, RoutineTaskRow } from '../../shared/routine.ts'

/** The part of the selection that concerns some of the actions. */
export function selectionForActions(status: RoutineStatus | null, actions: string[]): RoutineTaskRow | null {
  const selection = status?.selection
  if (!selection) return null
  return [selection, ...selection.skipped].find(({ action }) => actions.includes(action)) ?? null
}

export function routineSelectionText(row: RoutineTaskRow & Pick<RoutineSelection, 'progress'>): string {
  if (row.state === 'ready') return `Routine: ready — ${row.progress ?? 'progress unread'}`
  const word = row.state === 'complete' ? 'complete (no-op)' : 'refused'
  return `Routine: ${word} — ${row.cause ?? 'no cause reported'}`
}
