import type { ActionRun } from '../../shared/action-runs.ts'
import { activeViews, isValidated } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { ageAt, MINUTE_MS } from '../../shared/time.ts'
import { forestStep } from '../runs/forest-step.ts'
import type { RoutineFacts } from './routine-facts.ts'

type Runs = readonly ActionRun[]
type BattleFacts = Pick<RoutineFacts, 'runs' | 'atBastion' | 'snapshot'>

export function lastForestRun(runs: Runs): ActionRun | null {
  return runs.findLast(run => run.action === 'grim-forest-daily') ?? null
}

/** These steps only go to where there may be work. */
const MOVES: (string | null)[] = ['bastion-entry', 'switch-normal', 'switch-hard']

export function hasOnlyMoved(run: ActionRun): boolean {
  return run.action === 'grim-forest-daily' && MOVES.includes(forestStep(run).settled)
}

/** A battle may take so long to cover the screen from which it was begun. */
const BATTLE_OPENING_MS = MINUTE_MS

/** Whether the forest still fights the battle that it was seen to begin. Someone else may have left it since. */
export function grimForestBattlePending({ runs, atBastion, snapshot }: BattleFacts): boolean {
  const last = runs.client.findLast(
    run => run.action === 'grim-forest-daily' && run.status === 'succeeded' && forestStep(run).battle !== null,
  )
  if (!last || forestStep(last).battle === 'over') return false
  return !(atBastion && ageAt(snapshot.captured_utc, last.finishedAt) >= BATTLE_OPENING_MS)
}

/** After a step that failed because the engine could not read the game: whether the game shows itself again. */
export function grimForestSnapshotRetry(run: ActionRun | null, snapshot: SnapshotEnvelope): 'ready' | 'waiting' | null {
  if (run?.exitCode !== 3 || !forestStep(run).couldNotRead) return null
  const isShown = activeViews(snapshot.state)?.some(view => view.ContextClass !== '') === true
  return isValidated(snapshot.state) && isShown && isCapturedAfter(snapshot, run) ? 'ready' : 'waiting'
}

export function isCapturedAfter({ captured_utc }: SnapshotEnvelope, { finishedAt }: ActionRun): boolean {
  return ageAt(captured_utc, finishedAt) > 0
}
