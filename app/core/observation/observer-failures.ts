import type { LegResult } from '../../shared/observation.ts'
import { ENGINE_API_VERSION } from '../../shared/snapshot/snapshot.ts'

/** What the core says when an observer, or a read through it, fails. Codes of the engine itself pass unchanged. */
export const MESSAGE = {
  ENGINE_API_VERSION_MISMATCH: (actual: string) =>
    `Engine reported engine_api_version ${truncate(actual)}; this UI implements ${ENGINE_API_VERSION}. The tab refuses the snapshot until engines and UI are updated together.`,
  ENGINE_SCHEMA_INVALID: (reason: string) =>
    `Snapshot body rejected: ${truncate(reason)}. This UI refuses to interpret a body that does not match the contract's declared shape.`,
  ENGINE_SPAWN_NO_READY_LINE: (pid: number) =>
    `Engine for PID ${pid} did not announce a parseable "HOST_READY <port>" line on stdout; treating this spawn as failed.`,
  ENGINE_SPAWN_EXIT: (pid: number, exit: string) =>
    `Engine for PID ${pid} exited with code ${exit}; treating this spawn as failed and re-entering the spawn loop.`,
  ENGINE_CONNECT_REFUSED: (pid: number) =>
    `Connection to the engine for PID ${pid} failed (refused, reset or poll timeout); the engine may be serving a slow fresh read or may have died — the next scheduled tick re-polls and tells the two apart.`,
  ENGINE_BAD_RESPONSE: (pid: number, reason: string) =>
    `Response from the engine for PID ${pid} is not contract JSON: ${truncate(reason)}. This tick fails without a retry (decision 18).`,
}

const MAX_CODE_POINTS = 64

/** Keeps a foreign text from flooding a sentence. */
export function truncate(value: string): string {
  // Two code units at the most make one character: what lies further back decides nothing.
  const codePoints = [...value.slice(0, 2 * MAX_CODE_POINTS + 1)]
  return codePoints.length > MAX_CODE_POINTS ? `${codePoints.slice(0, MAX_CODE_POINTS).join('')}(truncated)` : value
}

export function legFailure(code: string, message: string): LegResult & { ok: false } {
  return { ok: false, code, message }
}
