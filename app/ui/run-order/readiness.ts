import type { ActionName } from '../../shared/actions.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import type { Reading } from '../feeds/account-polls.ts'
import { routineSelectionText, selectionForActions } from '../words/routine-words.ts'

/** What decides whether an area can be worked now. */
export interface ReadinessFacts {
  routine: Reading<RoutineStatus>
  /** Why the account’s settings cannot be read */
  gateReasons: string[]
  /** The saved switch; null while unknown */
  on: boolean | null
  /** Why the record could not be read or saved */
  error: string | null
  /** What the board says of the row */
  cause: string | null
  rules: string
}

export type Readiness = (facts: ReadinessFacts) => string

interface RoutineWords {
  /** Of whose switch is waited */
  awaited: string
  off: string
  /** What the routine says of the area */
  tell: (status: RoutineStatus) => string | null
  /** When it says nothing at all */
  silent: string
}

/** What the routine last decided about an area, or why nothing is known yet. The first that applies is said. */
function byRoutine({ awaited, off, tell, silent }: RoutineWords): Readiness {
  return ({ routine: { status, error }, gateReasons, on }) => {
    if (error !== null) return `Routine: status unavailable — ${error}`
    if (gateReasons.length > 0) return `Routine: unavailable — ${gateReasons.join('; ')}.`
    if (on === null) return `Routine: waiting for the saved ${awaited}…`
    if (!on) return `Routine: ${off}`
    if (!status) return 'Routine: waiting for the status…'
    const told = tell(status)
    if (told) return told
    return status.selection ? `Routine: ${status.selection.cause ?? silent}` : 'Routine: waiting for the selection…'
  }
}

/** An area whose tasks stand under one name */
export function rowReadiness(off: string, actions: ActionName[]): Readiness {
  return byRoutine({
    awaited: 'switch',
    off,
    tell(status) {
      const row = selectionForActions(status, actions)
      return row && routineSelectionText(row)
    },
    silent: 'the coordinator reported no task for this row',
  })
}

/** An area with a line for each of its tasks */
export function areaReadiness(name: string, lines: [label: string, action: ActionName][]): Readiness {
  return byRoutine({
    awaited: `${name} switch`,
    off: `off — the ${name} switch is off for this account.`,
    tell: status =>
      lines
        .flatMap(([label, action]) => {
          const row = selectionForActions(status, [action])
          return row ? `${label} · ${routineSelectionText(row)}` : []
        })
        .join(' · '),
    silent: `the coordinator reported no ${name} task`,
  })
}

/** An area that tells by its cause alone */
export function causeReadiness(off: string): Readiness {
  return ({ cause, gateReasons, on, rules }) => cause ?? (gateReasons.join('. ') || (on === false ? off : rules))
}
