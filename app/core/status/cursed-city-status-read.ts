import { type CursedCityStatus, cursedCityStatus } from '../../shared/cursed-city-status.ts'
import { fits } from '../../shared/shape.ts'
import { engineJson, refusalOf } from '../engine/engine-leg.ts'
import { isAccountId } from '../settings/account-files.ts'
import { type AreaStatusClient, isSameClient } from './area-status-client.ts'

const TIMEOUT_MS = 5000

/** Asks the game, at every call, how an account stands in the Cursed City. */
export async function readCursedCityStatus(
  accountId: number,
  findClient: (accountId: number) => AreaStatusClient | null,
  includeQuests = false,
): Promise<CursedCityStatus> {
  if (!isAccountId(accountId)) throw new Error('Invalid Cursed City account ID.')
  const client = findClient(accountId)
  if (!client) throw new Error('CURSED_CITY_STATUS_NO_FRESH_READ: waiting for a fresh account observation.')
  const { pid, port } = client
  const query = { accountId: String(accountId), ...(includeQuests ? { quests: '1' } : {}) }
  const reply = await engineJson({ port, pid, leg: 'cursed-city-status', query, timeoutMs: TIMEOUT_MS })
  if (!isSameClient(client, findClient(accountId)))
    throw new Error('CURSED_CITY_STATUS_CLIENT_CHANGED: the account session changed during the read.')
  const refusal = refusalOf(reply)
  if (refusal) throw new Error(`CURSED_CITY_STATUS_UNAVAILABLE: ${refusal.message}`)
  return validateCursedCityStatus(reply.body, accountId, includeQuests)
}

export function validateCursedCityStatus(value: unknown, accountId: number, includeQuests = false): CursedCityStatus {
  const isAnswer = fits(cursedCityStatus, value) && value.accountId === accountId
  if (!isAnswer || 'questRewardsReady' in value !== includeQuests)
    throw new Error('CURSED_CITY_STATUS_INVALID: the report does not match the requested account or progress shape.')
  return value
}
