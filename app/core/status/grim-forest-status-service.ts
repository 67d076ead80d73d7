import { type GrimForestStatus, grimForestPayload, grimForestStatus } from '../../shared/grim-forest-status.ts'
import { messageOf } from '../../shared/message-of.ts'
import { faultText, type Shape } from '../../shared/shape.ts'
import { engineJson, refusalOf } from '../engine/engine-leg.ts'
import { isAccountId } from '../settings/account-files.ts'
import { type AreaStatusClient, isSameClient } from './area-status-client.ts'
import { demoStatus } from './grim-forest-demo.ts'

const TIMEOUT_MS = 5000
const GRIM_FOREST_STATUS_TTL_MS = 15_000

interface GrimForestOptions {
  demo: boolean
  findClient: (accountId: number) => AreaStatusClient | null
  /** Only ever runs forward. */
  now?: () => number
}

interface KeptStatus {
  /** The client and the last finished run that the status belongs to. */
  key: string
  at: number
  status: GrimForestStatus
}

/** How accounts stand in the Grim Forest. However many ask at once, an account's observer is asked once. */
export class GrimForestStatusService {
  readonly #options: Required<GrimForestOptions>
  readonly #kept = new Map<number, KeptStatus>()
  readonly #pending = new Map<string, Promise<GrimForestStatus>>()

  constructor(options: GrimForestOptions) {
    this.#options = { now: () => performance.now(), ...options }
  }

  async status(accountId: number): Promise<GrimForestStatus> {
    if (!isAccountId(accountId)) throw new Error('Grim Forest status account IDs must be safe positive integers.')
    const { demo, findClient, now } = this.#options
    if (demo) return demoStatus(accountId)
    const client = findClient(accountId)
    if (!client)
      throw new Error(
        `GRIM_FOREST_STATUS_NO_FRESH_READ: no fresh observed snapshot publishes account ${accountId}; the status stays unknown, never zero.`,
      )
    const key = keyOf(client)
    const kept = this.#kept.get(accountId)
    if (kept?.key === key && now() - kept.at < GRIM_FOREST_STATUS_TTL_MS) return kept.status
    return this.#readOnce(client, accountId)
  }

  #readOnce(client: AreaStatusClient, accountId: number): Promise<GrimForestStatus> {
    const name = `${accountId}:${keyOf(client)}`
    const pending = this.#pending.get(name)
    if (pending) return pending
    const reading = this.#readAndKeep(client, accountId).finally(() => this.#pending.delete(name))
    this.#pending.set(name, reading)
    return reading
  }

  async #readAndKeep(client: AreaStatusClient, accountId: number): Promise<GrimForestStatus> {
    const { findClient, now } = this.#options
    const status = await read(client, accountId)
    const found = findClient(accountId)
    if (!isSameClient(client, found))
      throw new Error('GRIM_FOREST_STATUS_CLIENT_CHANGED: the observed client changed during the status read.')
    // A run that ended meanwhile may have changed what was read.
    if (found?.settlement === client.settlement) this.#kept.set(accountId, { key: keyOf(client), at: now(), status })
    return status
  }
}

function keyOf({ pid, port, sessionId, settlement }: AreaStatusClient): string {
  return JSON.stringify([pid, port, sessionId, settlement])
}

async function read({ pid, port }: AreaStatusClient, accountId: number): Promise<GrimForestStatus> {
  const query = { accountId: String(accountId) }
  const reply = await engineJson({ port, pid, leg: 'grim-forest-status', query, timeoutMs: TIMEOUT_MS }).catch(fail)
  const refusal = refusalOf(reply)
  if (!refusal) return validateStatus(reply.body, accountId)
  const { code, message } = refusal
  const isOwnCode = typeof code === 'string' && /^GRIM_FOREST_[A-Z_]+$/.test(code)
  throw new Error(`${isOwnCode ? code : 'GRIM_FOREST_STATUS_UNAVAILABLE'}: ${message}`)
}

function fail(error: unknown): never {
  const reason =
    error instanceof SyntaxError ? 'INVALID: the status payload is not JSON.' : `UNAVAILABLE: ${messageOf(error)}`
  throw new Error(`GRIM_FOREST_STATUS_${reason}`, { cause: error })
}

export function validateStatus(value: unknown, accountId: number): GrimForestStatus {
  expect(grimForestPayload, value)
  if (value.accountId !== accountId)
    throw new Error(
      `GRIM_FOREST_STATUS_ACCOUNT_MISMATCH: the status names account ${value.accountId}, not ${accountId}; nothing crosses accounts.`,
    )
  expect(grimForestStatus, value)
  return value
}

function expect<T>(shape: Shape<T>, value: unknown): asserts value is T {
  const fault = faultText(shape, value, 'status')
  if (fault) throw new Error(fault)
}
