import type { LegResult } from '../../shared/observation.ts'
import { isRecord } from '../../shared/shape.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { engineLeg } from '../engine/engine-leg.ts'
import { legFailure, MESSAGE } from './observer-failures.ts'
import { validateSnapshot } from './snapshot-validation.ts'

/** A fresh read of the game takes up to 17 s while several observers share the processor. */
const FETCH_TIMEOUT_MS = 45_000
/** A refusal is a code and a sentence, which the window shows word for word: whatever is longer is none. */
const MAX_REFUSAL_LENGTH = 100_000

/** Reads one snapshot through a client's observer. Never fails: every outcome is a result. */
export async function fetchSnapshot(
  pid: number,
  port: number,
  leg: 'state' | 'roster' = 'state',
  timeoutMs = FETCH_TIMEOUT_MS,
): Promise<LegResult> {
  const reply = await engineLeg({ port, pid, leg, timeoutMs })
  if (!reply.ok) return legFailure('ENGINE_CONNECT_REFUSED', MESSAGE.ENGINE_CONNECT_REFUSED(pid))
  return readReply(pid, reply.status, reply.body)
}

export function readReply(pid: number, status: number, text: string): LegResult {
  const badResponse = (reason: string) => legFailure('ENGINE_BAD_RESPONSE', MESSAGE.ENGINE_BAD_RESPONSE(pid, reason))
  const body = status === 200 || text.length <= MAX_REFUSAL_LENGTH ? parse(text) : undefined
  if (status !== 200) {
    return isFailureBody(body)
      ? legFailure(body.code, body.message)
      : badResponse(`HTTP ${status} body is not contract JSON`)
  }
  if (body === undefined) return badResponse('HTTP 200 body is not valid JSON')
  const refusal = validateSnapshot(body, pid)
  if (!refusal) return { ok: true, snapshot: body as SnapshotEnvelope }
  return refusal.code === 'ENGINE_API_VERSION_MISMATCH'
    ? legFailure(refusal.code, MESSAGE.ENGINE_API_VERSION_MISMATCH(refusal.actual))
    : legFailure(refusal.code, MESSAGE.ENGINE_SCHEMA_INVALID(refusal.reason))
}

/** Undefined when the text is not JSON. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function isFailureBody(body: unknown): body is { ok: false; code: string; message: string } {
  return isRecord(body) && body.ok === false && typeof body.code === 'string' && typeof body.message === 'string'
}
