import type { Api } from '../../shared/requests.ts'
import { normalizeRunOrder } from './run-order-plan.ts'

/* Earlier versions kept each account’s Run order in the storage of the window. The core takes it over once. */

const LEGACY_RUN_ORDER_KEY = /^corva:run-order:v1:(live|demo):([1-9]\d*)$/
const LEGACY_RUN_ORDER_MIGRATED_KEY = 'corva:run-order:v1:migrated'

/** True also when the storage cannot be read: the import then tells what is wrong. */
export function needsRunOrderMigration(storage: Storage): boolean {
  try {
    if (storage.getItem(LEGACY_RUN_ORDER_MIGRATED_KEY) === '1') return false
    if (legacyKeys(storage).length > 0) return true
    storage.setItem(LEGACY_RUN_ORDER_MIGRATED_KEY, '1')
    return false
  } catch {
    return true
  }
}

/** Settles when the core has answered every import. A refused one is tried again at the next start. */
export async function migrateLegacyRunOrder(storage: Storage, bridge: Pick<Api, 'importRunOrder'>): Promise<void> {
  const imports = legacyKeys(storage).flatMap(([key, mode, accountId]) => {
    try {
      const plan = normalizeRunOrder(JSON.parse(storage.getItem(key) ?? 'null'))
      return bridge.importRunOrder(mode === 'demo', Number(accountId), plan)
    } catch (failure) {
      console.warn('Could not read legacy Run Order settings.', failure)
      return []
    }
  })
  const refusals = (await Promise.allSettled(imports)).filter(outcome => outcome.status === 'rejected')
  for (const { reason } of refusals) console.warn('Could not import legacy Run Order settings.', reason)
  if (refusals.length > 0) return
  try {
    storage.setItem(LEGACY_RUN_ORDER_MIGRATED_KEY, '1')
  } catch {
    // Then the same plans are offered again at the next start, and the core keeps what it has.
  }
}

function legacyKeys(storage: Storage): RegExpExecArray[] {
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
  return keys.map(key => LEGACY_RUN_ORDER_KEY.exec(key)).filter(match => match !== null)
}
