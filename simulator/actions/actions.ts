import type { ActionName, ActionResults } from '../../app/shared/actions.ts'
import { summonChampions } from './quest-work.ts'
import { collectGemMine } from './rewards.ts'
import type { Run } from './run.ts'
import { returnToBastion } from './screens.ts'

/** Plays one action to its end. What it returns is its result, for those actions that report one. */
export type Action<A extends ActionName = ActionName> = (
  run: Run,
) => Promise<A extends keyof ActionResults ? ActionResults[A] : void>

/** What each action does in the game. */
export const actions: { [A in ActionName]?: Action<A> } = {
  'summon-champions': summonChampions,
  'gem-mine': collectGemMine,
  'return-bastion': returnToBastion,
}
