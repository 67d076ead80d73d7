import type { ActionRun, BackgroundFrame, BackgroundResolutionFrame } from '../../shared/action-runs.ts'
import { type ActionName, BACKGROUND_STARTS, GENERIC_RESOLVER_ACTIONS } from '../../shared/actions.ts'
import { findLine, readOnce } from '../../shared/read-once.ts'
import { isRecord } from '../../shared/shape.ts'
import { isValidated } from '../../shared/snapshot/reading.ts'
import type { DoomTowerBackground, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { ageAt, instantOf } from '../../shared/time.ts'

type Runs = readonly Readonly<ActionRun>[]

/** Battles that a run left to the game, and whose rewards nobody has collected yet. */
export interface HandoffEntry {
  action: ActionName
  runId: string
  stageId: number | null
  /** The engine's notice; runs of earlier releases only printed a line. */
  frame?: BackgroundFrame
  /** The end of the battles takes a refill from the inbox. */
  refillArmed: boolean
  finishedAt: string
  /** Where the run stands among the others. */
  index: number
}

/** Every run is asked with each sample, and nearly all have none. */
const NONE: BackgroundResolutionFrame[] = []

type Start = Omit<HandoffEntry, 'finishedAt' | 'index'>

/** The newest handoff of the account that is still to be collected. */
export function pendingBackgroundHandoff(runs: Runs, accountId: number): HandoffEntry | null {
  const isOwn = (run: Readonly<ActionRun>) => run.accountId === accountId
  const firstOpen = runs.findLastIndex(run => isOwn(run) && provesAllSettled(run)) + 1
  const releases = new Set<string>()
  for (const run of runs.slice(firstOpen).filter(isOwn))
    for (const frame of resolutionsOf(run)) if (frame.accounting === 'settled') releases.add(releaseOf(frame))
  for (let index = runs.length - 1; index >= firstOpen; index--) {
    const run = runs[index] as ActionRun
    const start = isOwn(run) ? startOf(run) : null
    if (start && !releases.has(keyOf(start.action, start)) && !releases.has(keyOf('*', start)))
      return { ...start, finishedAt: run.finishedAt ?? run.startedAt, index }
  }
  return null
}

/** Until such battles are collected, the account's other rewards wait. */
export function pendingIronTwinsRefill(runs: Runs, accountId: number, snapshot: SnapshotEnvelope | null): boolean {
  const handoff = pendingBackgroundHandoff(runs, accountId)
  if (handoff?.action !== 'iron-twins' || !handoff.refillArmed) return false
  return !liveClientContradictsHandoff(handoff, snapshot, runs, accountId)
}

/** Whether the game shows that it neither fights these battles any more nor has anything of them to collect. */
export function liveClientContradictsHandoff(
  handoff: HandoffEntry | null,
  snapshot: SnapshotEnvelope | null,
  runs: Runs,
  accountId: number,
): boolean {
  const slot = snapshot?.state.Account?.DoomTower.Background
  if (!handoff || !snapshot || !isValidated(snapshot.state) || !slot || !isIdle(slot)) return false
  // Without both times there is no difference.
  const restartedAfter = instantOf(snapshot.state.StartedUtc) - instantOf(handoff.frame?.processStartedUtc)
  if (Math.abs(restartedAfter) > 0) return true
  if (ageAt(snapshot.captured_utc, handoff.finishedAt) <= 0) return false
  const looks = runs.slice(handoff.index + 1).filter(run => run.accountId === accountId && isPickup(run))
  const verdict = looks.map(pickupReport).findLast(report => report.isDeferred || report.isIdle)
  return verdict?.isDeferred === false
}

/** What a look for finished battles found. */
export const pickupReport = readOnce(output => ({
  /** A battle still goes on. */
  isDeferred: output.includes('multibattle-rewards: deferred'),
  isIdle: findLine(output, 'idle/no-op', /^multibattle-rewards: idle\/no-op\b/m) !== null,
}))

/** The engine found nothing left to collect, whichever action had begun it. */
export function provesAllSettled(run: Readonly<ActionRun>): boolean {
  return run.status === 'succeeded' && resolutionsOf(run).some(isIdleMarker)
}

export function resolutionsOf(run: Readonly<ActionRun>): readonly BackgroundResolutionFrame[] {
  const { backgroundResolution: first, backgroundResolutions: all = NONE } = run
  return first ? [first, ...all] : all
}

function isIdleMarker({ action, runId, status, accounting, cause }: BackgroundResolutionFrame): boolean {
  const isOfAll = action === 'multibattle-rewards' && runId === '*' && status === 'retired'
  return isOfAll && accounting === 'settled' && cause === 'idle-all-ledgers-settled'
}

function isPickup({ action, status }: Readonly<ActionRun>): boolean {
  return action === 'multibattle-rewards' && status === 'succeeded'
}

function isIdle({ StateId, RunId, Collectable }: DoomTowerBackground): boolean {
  if (StateId === 1) return false
  return Collectable === false || (StateId === 0 && RunId === null && Collectable === null)
}

/** However the run itself ended, what it left to the game goes on. */
function startOf(run: Readonly<ActionRun>): Start | null {
  const { background: frame, action, status } = run
  if (frame) {
    const { runId, stageId, expected } = frame
    const refillArmed = isRefillArmed(expected)
    return BACKGROUND_STARTS.has(frame.action) ? { action: frame.action, runId, stageId, frame, refillArmed } : null
  }
  const line = BACKGROUND_STARTS.has(action) && status === 'succeeded' ? handoffLine(run) : null
  return line && { action, ...line }
}

const handoffForm = /^[\w-]+: background handed off run=(\S+) stage=(\d+)(.*)$/m

const handoffLine = readOnce(output => {
  const [, runId, stage, rest] = findLine(output, ': background handed off run=', handoffForm) ?? []
  return runId ? { runId, stageId: Number(stage), refillArmed: rest?.endsWith(' refill=armed') === true } : null
})

function isRefillArmed(expected: unknown): boolean {
  if (typeof expected !== 'string') return isRecord(expected) && expected.refillArmed === true
  try {
    return isRefillArmed(JSON.parse(expected))
  } catch {
    return false
  }
}

/** What was collected or given up counts once the account was credited with it. */
function releaseOf(frame: BackgroundResolutionFrame): string {
  return keyOf(GENERIC_RESOLVER_ACTIONS.has(frame.action) ? '*' : frame.action, frame)
}

function keyOf(action: ActionName | '*', { runId, stageId }: { runId: string; stageId: number | null }): string {
  return `${action} ${stageId ?? ''} ${runId}`
}
