import type { ActionRun, RunStatus, SummaryEvent } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { isRecord } from '../../shared/shape.ts'
import type { State } from '../pieces/state.tsx'
import { grimForestStatusLine } from './run-narration.ts'

/** Also names what only older journals and the activity groups hold. */
const ACTION_LABELS: Record<ActionName | 'demon-lord-chest' | 'mastery-unlock', string> = {
  'iron-twins': 'Iron Twins run',
  'iron-twins-finish': 'Multibattle rewards',
  'multibattle-rewards': 'Multibattle rewards',
  'campaign-daily': 'Campaign daily quest',
  'classic-arena-farm': 'Classic Arena farming',
  'tag-arena-farm': 'Tag Team Arena farming',
  'live-arena-match': 'Live Arena match',
  'tavern-upgrade': 'Tavern upgrade',
  'artifact-upgrade': 'Artifact upgrade',
  'post-fight-gear-sell': 'Post-fight gear selling',
  'summon-champions': 'Summon champions',
  'market-shards': 'Buy Market shards',
  'quest-claim': 'Daily quest reward claim',
  'quest-claim-all': 'All quest reward claims',
  'close-offers': 'Close offer popups',
  'return-bastion': 'Return to Bastion',
  'loyalty-reward': 'Daily loyalty reward',
  'shop-rewards': 'Shop reward collection',
  'playtime-rewards': 'Playtime reward collection',
  'gem-mine': 'Gem mine collection',
  'classic-arena-weekly': 'Weekly Classic Arena chest',
  'tag-arena-weekly': 'Weekly Tag Team Arena rewards',
  'doom-tower-block': 'Doom Tower Auto-Climb',
  'doom-tower-progression': 'Doom Tower progression',
  'doom-tower-secret-room': 'Doom Tower secret room',
  'doom-tower-silver': 'Doom Tower silver farming',
  'doom-tower-reconcile': 'Doom Tower reconciliation',
  'demon-lord-fight': 'Demon Lord fight',
  'demon-lord-daily': 'Demon Lord daily run',
  'demon-lord-chest': 'Demon Lord chest claim',
  'grim-forest-daily': 'Grim Forest daily run',
  'cursed-city-daily': 'Cursed City progression',
  'faction-wars-daily': 'Faction Wars battle',
  'dungeon-replay': 'Dungeon replay',
  'forge-craft': 'Forge craft',
  'gear-ascension': 'Gear ascension',
  'glyph-apply': 'Glyph application',
  'mastery-unlock': 'Mastery unlock',
  'weekly-clan-boss': 'Weekly Clan Boss',
}

const RUN_STATUS_LABELS: Record<RunStatus, string> = {
  running: 'busy',
  succeeded: 'succeeded',
  'not-executed': 'not executed',
  failed: 'failed',
  uncertain: 'uncertain',
}

/** An action that has no label is shown by its own name. */
export function actionLabel(action: string): string {
  return (ACTION_LABELS as Record<string, string>)[action] ?? action
}

/** A Grim Forest run that executed nothing says why: it was held or refused. */
export function runStatusLabel(run: Pick<ActionRun, 'action' | 'status' | 'output'>): string {
  if (run.status === 'not-executed' && run.action === 'grim-forest-daily') {
    const status = grimForestStatusLine(run)?.status
    if (status === 'held' || status === 'refused') return status
  }
  return RUN_STATUS_LABELS[run.status]
}

/** How a fight of a summary ended, in the engine’s word; null for any other work. */
export function fightResult(summary: SummaryEvent): string | null {
  const fight = summary.battle ?? summary.series ?? summary
  return isRecord(fight) && typeof fight.result === 'string' ? fight.result : null
}

const RUN_STATES: Record<RunStatus, State> = {
  running: 'running',
  succeeded: 'done',
  'not-executed': 'off',
  failed: 'failed',
  uncertain: 'uncertain',
}

const RESULT_STATES: Record<string, State> = {
  win: 'done',
  won: 'done',
  cleared: 'done',
  loss: 'missed',
  lost: 'missed',
  draw: 'missed',
  'not-executed': 'off',
}

/** The sign beside a run in a log, or beside one unit of its work. */
export function entryState(run: ActionRun, summary?: SummaryEvent | null): State {
  if (!summary) return isHeld(run) ? 'held' : RUN_STATES[run.status]
  const result = fightResult(summary)
  if (result) return RESULT_STATES[result] ?? 'uncertain'
  return /-(?:refresh|yield)$|^unknown$/.test(summary.kind) ? 'notice' : 'done'
}

/** Its target waits for the operator, or for proof. */
export function isHeld(run: ActionRun): boolean {
  return hasMissedDamage(run) || runStatusLabel(run) === 'held'
}

/** Where the keys of a day add up to one target, a single one can't miss it. */
function hasMissedDamage({ outcome }: ActionRun): boolean {
  if (!outcome || !('result' in outcome) || !('targetMet' in outcome.result)) return false
  const { targetMet, cumulativeDamage } = outcome.result
  return !targetMet && cumulativeDamage === undefined
}

export function runningRunsFor(runs: ActionRun[], pid: number, accountId: number | null): ActionRun[] {
  return runs.filter(run => run.status === 'running' && (run.pid === pid || isOfAccount(run, accountId)))
}

/** Newest first, whether a run belongs to the session or to the account. */
export function runsForAccount(runs: ActionRun[], sessionId: string, accountId: number | null): ActionRun[] {
  return runs
    .filter(run => run.sessionId === sessionId || isOfAccount(run, accountId))
    .map(run => ({ run, startedAt: Date.parse(run.startedAt) || 0 }))
    .sort((one, other) => other.startedAt - one.startedAt)
    .map(({ run }) => run)
}

function isOfAccount(run: ActionRun, accountId: number | null): boolean {
  return accountId !== null && run.accountId === accountId
}
