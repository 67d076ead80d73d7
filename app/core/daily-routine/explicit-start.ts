import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineSelection } from '../../shared/routine.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { authorizeDailyPolicyRequest, validateDailyPolicyRequest } from '../observation/identity-gate.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import { unknownDialogs } from './dialog-recovery.ts'
import { type FactParts, gatherFacts } from './gather-facts.ts'
import { evaluateRoutine } from './objective-selection.ts'
import {
  accountStopped,
  botStopped,
  demoMode,
  type GateParts,
  gateFacts,
  isNothingOn,
  neverResumed,
  nothingOn,
} from './routine-gates.ts'
import { type PolicyFailures, type RoutinePolicies, readRoutinePolicies } from './routine-policies.ts'
import { type DispatchParts, dispatchTask } from './task-dispatch.ts'

export interface StartParts extends GateParts, FactParts, DispatchParts {
  store: ObservationStore
}

/** Starts the account's next task, or queues that while the account is busy. Throws why it can't be started. */
export function startRoutine(parts: StartParts, request: unknown): void {
  const identity = validateDailyPolicyRequest(request)
  const { client, snapshot } = admit(parts, identity)
  const { accountId } = identity
  const { settings, actions } = parts
  const policies = readRoutinePolicies(settings, accountId)
  if (isNothingOn(policies)) throw new Error(brokenArea(policies) ?? nothingOn(accountId))
  if (isTaken(parts, identity, client)) {
    actions.queue.enqueue({ ...identity, kind: 'routine', label: 'Run configured task' })
    return
  }
  const facts = gatherFacts(parts, { client, snapshot, policies, user: 'start' })
  const { selection } = evaluateRoutine(facts)
  if (selection.state === 'ready') dispatchTask(parts, identity, selection, facts)
  else refuseUnlessDone(selection, policies)
}

function admit(parts: StartParts, identity: AccountIdentity): { client: ObservedClient; snapshot: SnapshotEnvelope } {
  const { actions, store, now } = parts
  const { accountId } = identity
  const facts = gateFacts(parts, identity)
  refuseFor(demoMode(facts), botStopped(facts))
  authorizeDailyPolicyRequest(identity, { clients: store.clients, now: now() })
  const client = store.clients.get(identity.pid) as ObservedClient
  const snapshot = okSnapshot(client.result) as SnapshotEnvelope
  const { mode, since } = facts.control
  refuseFor(
    accountStopped(facts),
    actions.activation.block(snapshot)?.reason ?? null,
    mode === 'paused' &&
      `DAILY_ROUTINE_PAUSED: account ${accountId} is paused (since ${since}); resume it before starting the routine.`,
    neverResumed(facts),
  )
  const dialogs = unknownDialogs(client, now())
  if (dialogs.length > 0)
    throw new Error(
      `DAILY_ROUTINE_UNKNOWN_VISIBLE_DIALOG: account ${accountId} has an unknown visible dialog (${dialogs.join(', ')}); observation and reconciliation continue and no action is dispatched.`,
    )
  return { client, snapshot }
}

function refuseFor(...refusals: (string | false | null)[]): void {
  const refusal = refusals.find(Boolean)
  if (refusal) throw new Error(refusal)
}

/** The only area that could take part can't be read. */
function brokenArea({ failures }: RoutinePolicies): string | null {
  const areas = Object.entries(failures) as [keyof PolicyFailures, string][]
  const [area, message] = areas.find(([name]) => name !== 'Run order') ?? areas[0] ?? []
  if (!area) return null
  const code = area
    .toUpperCase()
    .replace(/ \(.*| & .*/, '')
    .replaceAll(' ', '_')
  return `DAILY_ROUTINE_${code}_POLICY_UNAVAILABLE: ${message}`
}

/** Whether the account has other work first, which may begin with the question. */
function isTaken({ actions }: StartParts, { pid, accountId }: AccountIdentity, client: ObservedClient): boolean {
  if (actions.journal.runningRuns(pid, accountId).length > 0 || actions.reads.pending(client, accountId)) return true
  return actions.pickups.collect(accountId, pid)
}

function refuseUnlessDone({ state, cause }: RoutineSelection, { failures }: RoutinePolicies): void {
  if (failures['Classic Arena']) throw new Error(failures['Classic Arena'])
  if (state === 'complete') return
  const daily = failures['Daily quests']
  throw new Error(`DAILY_ROUTINE_NO_SUPPORTED_WORK: ${cause}${daily ? `: ${daily}` : ''}`)
}
