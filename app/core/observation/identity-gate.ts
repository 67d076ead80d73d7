import type { AccountIdentity, ObservedClientView } from '../../shared/observation.ts'
import { routineCodes } from '../../shared/routine.ts'
import { anything, fits, INT32_MAX, integerIn, record, textOf } from '../../shared/shape.ts'
import { DAILY_POLICY_FRESH_MS, instantOf, isFreshTime } from '../../shared/time.ts'

/** What the gate reads of an observed client. */
export type GatedClient = Pick<ObservedClientView, 'phase' | 'sessionId' | 'result' | 'sampledAt'>

interface GateOptions {
  clients: ReadonlyMap<number, GatedClient>
  now?: number
  freshMs?: number
}

const outline = record({ pid: anything, sessionId: anything, accountId: anything })
const processId = integerIn(1, INT32_MAX)
const gameAccountId = integerIn(1)
const sessionName = textOf(1, 128)

/** Checks only that a request names an account properly, not that the account is there. */
export function validateDailyPolicyRequest(request: unknown): AccountIdentity {
  if (!fits(outline, request)) throw new Error('Daily policy requests must be exactly {pid, sessionId, accountId}.')
  const { pid, sessionId, accountId } = request
  if (!fits(processId, pid)) throw new Error('Daily policy request pid must be an integer in 1..2147483647.')
  if (!fits(gameAccountId, accountId)) throw new Error('Daily policy account IDs must be safe positive integers.')
  if (!fits(sessionName, sessionId))
    throw new Error('Daily policy request sessionId must be a string of 1..128 characters.')
  return { pid, sessionId, accountId }
}

/** Admits a request only for the account that a fresh, validated read of that very client shows. */
export function authorizeDailyPolicyRequest(
  request: unknown,
  { clients, now = Date.now(), freshMs = DAILY_POLICY_FRESH_MS }: GateOptions,
): AccountIdentity {
  const identity = validateDailyPolicyRequest(request)
  const { pid, sessionId, accountId } = identity
  const client = clients.get(pid)
  if (!client) refuse(`DAILY_POLICY_CLIENT_UNKNOWN: no observed client for PID ${pid}; the policy request is refused.`)
  if (client.phase !== 'attached')
    refuse(
      `DAILY_POLICY_CLIENT_NOT_ATTACHED: the observer for PID ${pid} is "${client.phase}", not attached; the policy request is refused.`,
    )
  if (!client.result?.ok)
    refuse(
      `DAILY_POLICY_SNAPSHOT_UNAVAILABLE: PID ${pid} has no successful contract-validated snapshot; the policy request is refused.`,
    )
  const { snapshot } = client.result
  if (snapshot.pid !== pid)
    refuse(
      `${routineCodes.otherProcess}: the validated snapshot reports PID ${snapshot.pid}, not ${pid}; the policy request is refused.`,
    )
  if (client.sessionId !== sessionId)
    refuse(
      `${routineCodes.otherSession}: the observation session does not match this client; the policy request is refused.`,
    )
  const account = snapshot.state.Account
  if (!account)
    refuse(
      `DAILY_POLICY_ACCOUNT_UNAVAILABLE: the validated snapshot for PID ${pid} does not identify an account; the policy request is refused.`,
    )
  if (account.AccountId !== accountId)
    refuse(
      `${routineCodes.otherAccount}: the validated snapshot for PID ${pid} observed account ${account.AccountId}, not ${accountId}; the policy request is refused.`,
    )
  if (!isFreshTime(client.sampledAt, now, freshMs))
    refuse(
      `DAILY_POLICY_SAMPLE_STALE: the last successful sample for PID ${pid} is ${ageText(now - instantOf(client.sampledAt))} old; policy requests need one fresher than ${freshMs / 1000}s.`,
    )
  if (!isFreshTime(snapshot.captured_utc, now, freshMs))
    refuse(
      'DAILY_POLICY_SAMPLE_STALE: the snapshot capture time is missing, stale or in the future; wait for a fresh read.',
    )
  return identity
}

/** Whether the request would pass, for those to whom the reason does not matter. */
export function isAdmitted(identity: AccountIdentity, options: GateOptions): boolean {
  try {
    authorizeDailyPolicyRequest(identity, options)
    return true
  } catch {
    return false
  }
}

function refuse(reason: string): never {
  throw new Error(reason)
}

function ageText(age: number): string {
  return Number.isNaN(age) ? 'an unknown age' : `${Math.round(age / 1000)}s`
}
