import type { ActionRun } from '../../shared/action-runs.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { resource } from '../../shared/resources.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import type { ActionManager } from '../actions/actions.ts'
import { inBackground } from '../engine/in-background.ts'
import { SETTLING_MS } from '../reconciliation/still-to-come.ts'
import { liveClientContradictsHandoff, pendingBackgroundHandoff } from '../runs/background-runs.ts'
import { holdKeysFrom } from '../runs/operation-hold-scope.ts'
import type { SettingsStores } from '../settings/stores.ts'
import { demonLordDamageHold } from './areas/demon-lord-hold.ts'
import type { CursedCityQuestion } from './cursed-city-checks.ts'
import type { DailyRoutineCoordinator, DailyRoutineOptions } from './daily-routine.ts'
import { foregroundNavigationRetry } from './foreground-navigation.ts'
import { grimForestSnapshotRetry, lastForestRun } from './grim-forest-steps.ts'
import { type AccountRuns, type BackgroundHold, type RoutineFacts, readSample } from './routine-facts.ts'
import { type RoutinePolicies, readEngineRecords } from './routine-policies.ts'
import { isCooling } from './task-cooldowns.ts'

interface Sources {
  routine: DailyRoutineCoordinator
  identity: AccountIdentity
  snapshot: SnapshotEnvelope
  policies: RoutinePolicies
  /** A start by hand takes a task that the loop leaves alone for a while; a status tells, and leaves no trace. */
  user: 'loop' | 'start' | 'status'
}

/** Everything that is known of an account now. */
export function gatherFacts({ routine, identity, snapshot, policies, user }: Sources): RoutineFacts {
  const { actions, settings, squads, liveArena } = routine.options
  const { accountId } = identity
  const now = routine.now()
  const runs = runsOf(actions, identity)
  const holds = actions.holds.rows(accountId, snapshot)
  const memory = routine.memoryOf(accountId)
  const evaluateLiveArena = (shown: SnapshotEnvelope, preview: boolean) =>
    liveArena?.evaluate(shown, policies.liveArena, now, { preview, runs: runs.session }) ?? null
  const sample = readSample(snapshot, now)
  const cityQuestion = questionOfCity(routine, identity, { ...sample, policies, runs })
  const facts: RoutineFacts = {
    ...sample,
    policies,
    records: readEngineRecords(settings, policies, accountId, now),
    runs,
    holds,
    holdKeys: holdKeysFrom(holds),
    background: backgroundHold(runs.session, accountId, snapshot),
    arenaHistory: policies.classicArena ? arenaHistory(routine.options, accountId) : [],
    demonLordHeld: isDemonLordHeld(settings, policies, accountId, runs.session),
    cursedCityReady: cityQuestion !== null && routine.cursedCity.isReady(cityQuestion),
    liveArena: evaluateLiveArena(snapshot, user === 'status'),
    previewLiveArena: shown => evaluateLiveArena(shown, true),
    screenSince: memory.screenSince || now,
    isDeferred: row => {
      if (foregroundNavigationRetry(row.action, snapshot, runs.client) === 'waiting') return true
      const isForest = row.action === 'grim-forest-daily'
      if (isForest && grimForestSnapshotRetry(lastForestRun(runs.client), snapshot) === 'waiting') return true
      return user !== 'start' && isCooling(row, facts, memory)
    },
    squadGearBlock: row => squads.squadGearBlock(accountId, row),
  }
  if (cityQuestion && !facts.cursedCityReady && user === 'loop') askCity(routine, cityQuestion)
  return facts
}

/** Without keys only the game itself can tell whether a visit to the Cursed City is worth it. */
function questionOfCity(
  { options }: DailyRoutineCoordinator,
  { pid, accountId }: AccountIdentity,
  {
    account,
    atBastion,
    policies,
    runs,
    now,
  }: Pick<RoutineFacts, 'account' | 'atBastion' | 'policies' | 'runs' | 'now'>,
): CursedCityQuestion | null {
  const policy = policies.cursedCity
  const client = options.store.clients.get(pid)
  const hasKeys = (resourceAmount(account, resource.cursedCityKey) ?? 0) > 0
  if (!policy?.enabled || !client || !atBastion || hasKeys) return null
  const visit = runs.client.findLast(run => run.action === 'cursed-city-daily')?.id ?? null
  return { client, accountId, visit, policy, now }
}

function askCity(routine: DailyRoutineCoordinator, question: CursedCityQuestion): void {
  const { accountId } = question
  const look = async () => {
    if (await routine.cursedCity.refresh(question)) routine.chain(accountId)
  }
  inBackground(`Cursed City of account ${accountId}`, look())
}

function runsOf(actions: ActionManager, { pid, sessionId, accountId }: AccountIdentity): AccountRuns {
  const session = actions.journal.sessionRunsOf(accountId)
  return {
    all: actions.journal.runsOf(accountId),
    session,
    client: session.filter(run => run.pid === pid && run.sessionId === sessionId),
  }
}

/** A history that can't be read keeps no opponent back. */
function arenaHistory(
  { actions, settings }: DailyRoutineOptions,
  accountId: number,
): readonly ClassicArenaHistoryRow[] {
  const startedAt = actions.accounts.of(accountId).activatedAt
  try {
    const battles = settings.classicArena.history(accountId)
    if (!startedAt) return battles
    const isEarlier = ({ finishedAt }: ClassicArenaHistoryRow) => instantOf(finishedAt) < instantOf(startedAt)
    return battles.slice(battles.findLastIndex(isEarlier) + 1)
  } catch {
    return []
  }
}

function isDemonLordHeld(
  { demonLord: store }: SettingsStores,
  { demonLord: policy, runOrder }: RoutinePolicies,
  accountId: number,
  runs: readonly ActionRun[],
): boolean {
  const isOn = policy && runOrder.enabled['Demon Lord']
  return isOn ? demonLordDamageHold({ store, accountId, runs, isCumulative: policy.useCumulativeDamage }) : false
}

/** What waits for battles that the game fights by itself; null when nothing does. */
export function backgroundHold(
  runs: readonly ActionRun[],
  accountId: number,
  snapshot: SnapshotEnvelope,
): BackgroundHold | null {
  const handoff = pendingBackgroundHandoff(runs, accountId)
  if (!handoff) return null
  const { action, runId } = handoff
  if (!liveClientContradictsHandoff(handoff, snapshot, runs, accountId)) return { mode: 'account', action, runId }
  const lastLook = runs.findLast(run => run.action === 'multibattle-rewards')
  const isSettling = instantOf(snapshot.captured_utc) < instantOf(lastLook?.finishedAt) + SETTLING_MS
  return isSettling ? { mode: 'action', action, runId } : null
}
