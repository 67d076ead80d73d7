import type { ActionFailure, ActionOutcome } from '../../shared/action-runs.ts'
import { type ActionName, actionRow } from '../../shared/actions.ts'
import { fits, matching, oneOf, record, type Shape } from '../../shared/shape.ts'

export const OUTCOME_PREFIX = 'desktop-action: outcome|'
export const CHANNEL_CONTROL_PREFIX = 'desktop-action: channel-control|'

const engineError = record({ code: matching(/^[A-Z0-9_]+$/), message: matching(/\S/) })

/** What the engine says of a run of this action, in one whole line; null unless all of it is as it must be. */
export function parseOutcome(line: string, action: ActionName): ActionOutcome | null {
  const reported = action === 'multibattle-rewards' ? 'campaign-daily' : action
  const { result, reportsFailure } = actionRow(reported)
  if (!result && !reportsFailure) return null
  const failure = frameOf(line, OUTCOME_PREFIX, failureOf(reported))
  if (failure || !result) return failure
  return frameOf(line, OUTCOME_PREFIX, record({ action: oneOf(reported), result })) as ActionOutcome | null
}

/** Why the engine could not take hold of the game, as told for a run of this action. */
export function parseChannelControl(line: string, action: ActionName): ActionFailure | null {
  return frameOf(line, CHANNEL_CONTROL_PREFIX, failureOf(action))
}

/** The value behind the prefix of a line, when it has this shape. */
export function frameOf<T>(line: string, prefix: string, shape: Shape<T>): T | null {
  if (!line.startsWith(prefix)) return null
  try {
    const value: unknown = JSON.parse(line.slice(prefix.length))
    return fits(shape, value) ? value : null
  } catch {
    return null
  }
}

function failureOf(action: ActionName): Shape<ActionFailure> {
  return record({ action: oneOf(action), error: engineError })
}
