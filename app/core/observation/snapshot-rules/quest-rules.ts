/*
 * Checks the quest part of a snapshot: exactly one of error and quests must be present, the total
 * must cover the published rows, and an objective that was not interpreted must hold no facts. An
 * error alone ends the check early with null.
 */
import { OBJECTIVE_FACTS } from '../../../shared/snapshot/quests.ts'
import type { QuestObjective, SnapshotState } from '../../../shared/snapshot/snapshot.ts'

export function checkQuestsGrammar({ QuestsError, Quests: quests }: SnapshotState): string | null {
  if (QuestsError !== null && quests)
    return 'quests family has both QuestsError and Quests non-null (a §6 impossible state)'
  if (QuestsError !== null) return null
  if (!quests)
    return 'quests family has neither QuestsError nor Quests (a §6 impossible state: the model-path read always resolves one of the two)'
  const { TotalCount: total, Quests: rows } = quests
  // The total may exceed the rows: 5 with 3 rows passes, 2 with 3 rows does not.
  if (total < rows.length)
    return `quests TotalCount ${total} is smaller than the ${rows.length} published rows (the raw count is never wrapped)`
  for (const { QuestId, Objectives } of rows)
    for (const objective of Objectives) {
      const facts = objective.Interpreted ? [] : factsOf(objective)
      if (facts.length > 0)
        return `quest ${QuestId} objective ${objective.Class} is Interpreted:false but carries ${facts.join(', ')} (an uninterpreted objective crosses its class name only)`
    }
  return null
}

/**
 * Only null counts as absent, so a fact of 0 or false is reported too.
 */
function factsOf(objective: QuestObjective): string[] {
  return OBJECTIVE_FACTS.filter(fact => objective[fact] !== null)
}
