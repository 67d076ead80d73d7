import type { RoutineSelection } from '../../shared/routine.ts'
import { RUN_ORDER_AREA_ACTIONS } from '../../shared/run-order.ts'
import { evaluateDailyQuests } from './areas/daily-quests.ts'
import { evaluateIronTwinsTask } from './areas/iron-twins.ts'
import type { RoutineFacts } from './routine-facts.ts'
import { type RoutineRow, refused, skippedTasks } from './routine-tasks.ts'

type AreaEvaluator = (facts: RoutineFacts) => RoutineRow | RoutineRow[] | null

/** Every area; an area that is off has no row. Of two that rank the same, the earlier one goes first. */
const areas: AreaEvaluator[] = [evaluateDailyQuests, evaluateIronTwinsTask]

/** The tasks of every area that takes part, as they stand now. */
export function evaluateAreas(facts: RoutineFacts): RoutineRow[] {
  return areas.flatMap(evaluate => evaluate(facts) ?? [])
}

/** What the account does next: the first ready task of the Run order, or the first of all that wait. */
export function selectRoutineObjective(rows: RoutineRow[], { policies }: RoutineFacts): RoutineSelection {
  const actions = policies.runOrder.order.flatMap(area => RUN_ORDER_AREA_ACTIONS[area])
  const ranked = rows.toSorted((one, other) => actions.indexOf(one.action) - actions.indexOf(other.action))
  const firstReady = ranked.findIndex(row => row.state === 'ready')
  const selected = ranked[Math.max(firstReady, 0)]
  if (!selected)
    return refused(
      'neither Daily quests, Classic Arena farming, Iron Twins, Doom Tower, Demon Lord nor Tag Arena is included for this account',
    )
  const { doneUntil, ...selection } = selected
  const passed = firstReady < 0 ? ranked.slice(1) : ranked.slice(0, firstReady)
  return { ...selection, skipped: skippedTasks(passed) }
}
