import { faultText, isRecord } from '../../shared/shape.ts'
import { ENGINE_API_VERSION, type SnapshotEnvelope, snapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { checkAccount } from './snapshot-rules/account-rules.ts'
import { checkActionGateGrammar } from './snapshot-rules/action-gate-rules.ts'
import { checkFamilyGrammar } from './snapshot-rules/arena-rules.ts'
import { checkCapabilityConsistency, checkCapabilityGrammar } from './snapshot-rules/capability-rules.ts'
import { checkQuestsGrammar } from './snapshot-rules/quest-rules.ts'
import { checkRosterGrammar } from './snapshot-rules/roster-rules.ts'
import { checkViewsGrammar } from './snapshot-rules/view-rules.ts'

type SnapshotFault =
  { code: 'ENGINE_API_VERSION_MISMATCH'; actual: string } | { code: 'ENGINE_SCHEMA_INVALID'; reason: string }

/**
 * The one gate for what an engine says about a game client: null lets the body through as it is,
 * anything else refuses the whole of it and names the first rule that it breaks.
 */
export function validateSnapshot(body: unknown, requestPid: number): SnapshotFault | null {
  if (isRecord(body) && body.engine_api_version !== ENGINE_API_VERSION)
    return { code: 'ENGINE_API_VERSION_MISMATCH', actual: versionText(body.engine_api_version) }
  const reason = checkValue(body) ?? checkRules(body as SnapshotEnvelope, requestPid)
  return reason === null ? null : { code: 'ENGINE_SCHEMA_INVALID', reason }
}

function versionText(version: unknown): string {
  try {
    return JSON.stringify(version) ?? 'missing'
  } catch {
    return 'nested too deeply'
  }
}

function checkValue(body: unknown): string | null {
  return isRecord(body) ? faultText(snapshotEnvelope, body, 'envelope') : '200 body is not a JSON object'
}

function checkRules({ ok, pid, action_gate: gate, state }: SnapshotEnvelope, requestPid: number): string | null {
  if (!ok) return '200 body carries ok !== true'
  if (pid !== requestPid) return `envelope pid ${pid} disagrees with the requested pid ${requestPid}`
  if (state.Pid !== requestPid) return `state.Pid ${state.Pid} disagrees with the requested pid ${requestPid}`
  return (
    (state.Account && checkAccount(state.Account)) ??
    checkActionGateGrammar(gate) ??
    checkFamilyGrammar(state) ??
    checkQuestsGrammar(state) ??
    checkRosterGrammar(state) ??
    checkViewsGrammar(state) ??
    checkCapabilityGrammar(state.Capabilities) ??
    checkCapabilityConsistency(state)
  )
}
