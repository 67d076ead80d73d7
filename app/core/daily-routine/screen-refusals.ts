import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { ACTIVE_BATTLE_VIEWS } from '../../shared/navigation-views.ts'
import { activeViews, showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { GRIM_FOREST_OWNED_VIEWS, grimForestForeground } from '../runs/grim-forest-work.ts'
import { isCapturedAfter } from './grim-forest-steps.ts'

const QUESTS = 'QuestsDialogContext'
export const QUESTS_DIALOG: ReadonlySet<string> = new Set([QUESTS])

/** What an action prints when it could not start because the quests were open. */
export const QUESTS_NAVIGATION_REFUSALS: Partial<Record<ActionName, string>> = {
  'classic-arena-farm': `CLASSIC_ARENA_UNSUBMITTED: Foreground context ${QUESTS} is active; reward navigation is deferred`,
  'tag-arena-farm': `TAG_ARENA_UNSUBMITTED: Foreground context ${QUESTS} is active; reward navigation is deferred`,
  'demon-lord-daily': `Demon Lord list navigation waits while ${QUESTS} is visible`,
}

/**
 * After an action that was refused because of the screen: "waiting" until a later sample shows another one, then
 * "ready" at once. Null for whatever else happened.
 */
export function foregroundNavigationRetry(
  action: ActionName,
  snapshot: SnapshotEnvelope,
  runs: readonly ActionRun[],
): 'waiting' | 'ready' | null {
  const refusal = QUESTS_NAVIGATION_REFUSALS[action]
  const last = runs.findLast(run => run.action === action)
  if (!refusal || last?.status !== 'not-executed') return null
  const { state } = snapshot
  const metQuests = last.output.includes(refusal)
  if (!metQuests && !(action === 'demon-lord-daily' && metBattle(last))) return null
  if (!isCapturedAfter(snapshot, last) || !activeViews(state)?.length) return 'waiting'
  const isCovered = metQuests
    ? showsView(state, QUESTS_DIALOG)
    : grimForestForeground(state) !== null || showsView(state, ACTIVE_BATTLE_VIEWS)
  return isCovered ? 'waiting' : 'ready'
}

function metBattle({ outcome }: ActionRun): boolean {
  if (!outcome || !('error' in outcome) || outcome.error.code !== 'DEMON_LORD_UNAVAILABLE') return false
  const [, view = ''] = /^Demon Lord list navigation waits while (\S+) is visible$/.exec(outcome.error.message) ?? []
  return ACTIVE_BATTLE_VIEWS.has(view) || GRIM_FOREST_OWNED_VIEWS.includes(view)
}
