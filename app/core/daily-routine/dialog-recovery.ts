import type { ActionRun } from '../../shared/action-runs.ts'
import { ACTIVE_BATTLE_VIEWS, RECOVERY_SCREENS } from '../../shared/navigation-views.ts'
import { activeScreens, activeViews, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { liveArenaMatchViews } from '../live-arena/live-arena-readiness.ts'
import { liveArenaForeground } from '../live-arena/live-arena-screens.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { showsBattleOrResult } from '../reconciliation/game-reports.ts'
import { unknownDialogBlocker } from '../rewards/reward-checks.ts'
import { grimForestBastionReward } from '../runs/grim-forest-work.ts'
import { retryDelay } from '../runs/retry-delay.ts'
import { PLACE_SCREENS } from './area-screens.ts'
import { WEEKLY_CLAN_BOSS_VIEWS } from './foreground-navigation.ts'

const CHEST = 'GachaChestOverlayContext'

/** Screens that some area or the way back knows how to handle. */
const ROUTINE_KNOWN_VIEWS: readonly string[] = [
  ...RECOVERY_SCREENS,
  ...PLACE_SCREENS,
  ...liveArenaMatchViews,
  ...ACTIVE_BATTLE_VIEWS,
  ...WEEKLY_CLAN_BOSS_VIEWS,
]

/** Over these, a chest is the reward of their own area. */
const CHEST_HOMES = ['AllianceEnemiesDialogContext', 'LiveArenaDialogContext', 'FoggyForestMapContext']

/** The screens on which nobody may act, because nobody knows them; none in ordinary operation. */
export function unknownDialogs(client: ObservedClient, now: number): string[] {
  const state = okSnapshot(client.result)?.state
  if (!state) return []
  const known = new Set(ROUTINE_KNOWN_VIEWS)
  if (ownsChest(state)) known.add(CHEST)
  return unknownDialogBlocker(client, now, known)?.contexts ?? []
}

function ownsChest(state: SnapshotState): boolean {
  const hasHome = activeViews(state)?.some(view => CHEST_HOMES.includes(view.ContextClass))
  return hasHome === true || grimForestBastionReward(state)?.ContextClass === CHEST
}

/** What was done about an unknown dialog of an account. */
export interface DialogRecord {
  sessionId: string
  /** The classes of its screens. */
  contexts: string
  /** Names this one dialog; null once it was gone. */
  instance: string | null
  attempt: DialogAttempt | null
}

/** The last way back that was asked for. */
interface DialogAttempt {
  at: number
  /** Null when it was refused at once. */
  runId: string | null
  /** How many before it led nowhere, in a row. */
  fruitless: number
}

interface DialogFacts {
  contexts: string[]
  sessionId: string
  state: SnapshotState
  /** By the classes of their screens: dialogs can take turns. */
  records: ReadonlyMap<string, DialogRecord>
  /** Of the client. */
  runs: readonly ActionRun[]
}

interface DialogDecision {
  record: DialogRecord
  /** From when on the way back may be tried; null for as long as this dialog stays as it is. */
  tryAt: number | null
  /** What the next attempt comes after. */
  fruitless: number
  isNew: boolean
}

/** One way back that succeeds for each dialog. What is in the middle of a fight or of its rewards is left alone. */
export function decideDialog({ contexts, sessionId, state, records, runs }: DialogFacts): DialogDecision {
  const names = contexts.join(', ')
  const instance = instanceOf(state, contexts)
  const record = records.get(names)
  const known = record?.sessionId === sessionId ? record : null
  const attempt = known?.attempt ?? null
  const isSame = known?.instance === instance
  const isDone = runs.find(run => run.id === attempt?.runId)?.status === 'succeeded'
  const tryAt = attempt ? attempt.at + retryDelay(isDone ? 0 : attempt.fruitless) : 0
  return {
    record: { sessionId, contexts: names, instance, attempt },
    tryAt: isProtected(state) || (isDone && isSame) ? null : tryAt,
    fruitless: attempt && !isDone ? attempt.fruitless + 1 : 0,
    isNew: !isSame,
  }
}

function instanceOf(state: SnapshotState, contexts: string[]): string {
  const views = (activeViews(state) ?? []).filter(view => contexts.includes(view.ContextClass))
  return views
    .map(({ Key, ContextClass }) => `${Key}:${ContextClass}`)
    .sort()
    .join('|')
}

function isProtected(state: SnapshotState): boolean {
  return liveArenaForeground(state) || showsBattleOrResult(state) || activeScreens(state).includes(CHEST)
}
