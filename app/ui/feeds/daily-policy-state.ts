import type { RoutineStatus } from '../../shared/routine.ts'
import type { DailyPolicy } from '../../shared/settings/daily-policy.ts'
import { useAccountPolicy } from './account-policy.ts'
import { usePolicyGate } from './policy-gate.ts'
import { refreshRoutineStatus, useRoutineStatus } from './routine-status.ts'
import type { Client } from './workspace-mirror.ts'

export interface DailyPolicyState {
  settings: DailyPolicy | null
  busy: boolean
  error: string | null
  /** Why the core would refuse the account now */
  gateReasons: string[]
  /** Why nothing can be changed now: the gate’s reasons and those of the record itself */
  reasons: string[]
  routine: RoutineStatus | null
  routineError: string | null
  /** Answers whether it was saved. */
  save: (patch: Partial<DailyPolicy>) => Promise<boolean>
  reload: () => void
  /** Where it is in Corvane’s data folder, with those of all other accounts */
  file: string
}

/** The daily policy of a client’s account, with what the routine makes of it. */
export function useDailyPolicy(client: Client): DailyPolicyState {
  const { identity, pid, sessionId } = client
  const gateReasons = usePolicyGate(client)
  const policy = useAccountPolicy<DailyPolicy>({
    accountId: identity?.accountId,
    identity: `${pid}:${sessionId}`,
    open: gateReasons.length === 0,
    policy: 'daily',
    load: accountId => window.api.getDailyPolicy({ pid, sessionId, accountId }),
    save: (accountId, patch) => window.api.saveDailyPolicy({ pid, sessionId, accountId }, patch),
  })
  const { value: settings, busy, error } = policy
  const { status: routine, error: routineError } = useRoutineStatus(identity)
  const reasons = [...gateReasons]
  if (identity && !settings) reasons.push(error === null ? 'waiting for the saved value' : 'saved value unavailable')
  return {
    settings,
    busy,
    error,
    gateReasons,
    reasons,
    file: policy.file,
    routine,
    routineError,
    async save(patch) {
      return settings !== null && reasons.length === 0 && policy.change(() => patch)
    },
    reload() {
      policy.reload()
      if (identity) refreshRoutineStatus(identity)
    },
  }
}
