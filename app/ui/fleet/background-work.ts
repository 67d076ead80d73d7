import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName, ActionWith } from '../../shared/actions.ts'
import { readOnce } from '../../shared/read-once.ts'
import type { DoomTowerBackground } from '../../shared/snapshot/snapshot.ts'
import { counted } from '../words/phrases.ts'

/** Battles that go on in the background of the game */
export interface BackgroundWork {
  label: string
  detail: string | null
  /** Only its rewards are left. */
  collectable: boolean
}

const BACKGROUND_ACTION_LABELS: Partial<Record<ActionName, string>> = {
  'iron-twins': 'Iron Twins',
  'doom-tower-progression': 'Doom Tower',
  'doom-tower-silver': 'Doom Tower silver',
  'doom-tower-block': 'Doom Tower Auto-Climb',
  'campaign-daily': 'Campaign daily',
} satisfies Record<ActionWith<'handsOff'>, string>

/** What the game shows of them, by the name of the run that left them to it. */
export function backgroundWork(background: DoomTowerBackground | null, runs: ActionRun[]): BackgroundWork | null {
  if (!background || (background.StateId !== 1 && !background.Collectable)) return null
  const { AutoClimb, Collectable: collectable, CompletedBattles } = background
  const run = runs.find(run => run.action in BACKGROUND_ACTION_LABELS && leftToGame(run, background))
  const progress = CompletedBattles === null ? null : `${counted(CompletedBattles, 'battle')} completed`
  return {
    label: (run && BACKGROUND_ACTION_LABELS[run.action]) ?? (AutoClimb ? 'Doom Tower Auto-Climb' : 'Background battle'),
    detail: collectable ? 'Rewards ready' : progress,
    collectable: collectable === true,
  }
}

function leftToGame(run: ActionRun, { RunId, FirstStageId }: DoomTowerBackground): boolean {
  if (RunId === null) return false
  const handoff = run.background ?? printedHandoff(run)
  return handoff?.runId === RunId && handoff.stageId === FirstStageId
}

/** Runs of earlier releases only printed a line. */
const printedHandoff = readOnce(output => {
  const line = /^[\w-]+: background handed off run=(\S+) stage=(\d+)/m.exec(output)
  return line && { runId: line[1], stageId: Number(line[2]) }
})
