import type { ActionRun } from '../../shared/action-runs.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineSelection } from '../../shared/routine.ts'
import { projectPolicy } from '../../shared/settings/tag-arena.ts'
import type { ActionManager } from '../actions/actions.ts'
import type { LiveArenaRuntime } from '../live-arena/live-arena-runtime.ts'
import type { RoutineFacts } from './routine-facts.ts'
import { withDispatchTarget } from './routine-tasks.ts'

export interface DispatchParts {
  actions: ActionManager
  /** Null in demo mode. */
  liveArena: LiveArenaRuntime | null
}

/** Starts what was selected; throws when it is refused. */
export function dispatchTask(
  parts: DispatchParts,
  identity: AccountIdentity,
  task: RoutineSelection,
  facts: RoutineFacts,
): ActionRun {
  const { action } = task
  const { classicArena, tagArena } = facts.policies
  const request = { ...identity, action }
  if (action === 'live-arena-match') return dispatchLiveArena(parts, identity, task, facts)
  if (action === 'classic-arena-farm' && classicArena)
    return parts.actions.start(withDispatchTarget({ ...request, arenaPolicy: classicArena }, task))
  if (action === 'tag-arena-farm' && tagArena)
    return parts.actions.start(withDispatchTarget({ ...request, tagArenaPolicy: projectPolicy(tagArena) }, task))
  return parts.actions.start(withDispatchTarget(request, task))
}

/** The step is chosen once more, and reserved in the books of the match before the game hears of it. */
function dispatchLiveArena(
  { actions, liveArena }: DispatchParts,
  identity: AccountIdentity,
  task: RoutineSelection,
  { snapshot, policies, runs, now }: RoutineFacts,
): ActionRun {
  const step = liveArena?.evaluate(snapshot, policies.liveArena, now, { dispatch: true, runs: runs.session })
  if (step?.state !== 'ready') throw new Error(step?.cause ?? 'Live Arena step could not be reserved.')
  const { action, liveArenaAction } = step
  try {
    if (step.targetKey !== task.targetKey) throw new Error(`The Live Arena has gone on to ${step.targetKey}.`)
    return actions.start(withDispatchTarget({ ...identity, action, ...(liveArenaAction && { liveArenaAction }) }, step))
  } catch (error) {
    liveArena?.putBack(identity.accountId)
    throw error
  }
}
