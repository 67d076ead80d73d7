import { messageOf } from '../../shared/message-of.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { SQUAD_GEAR_PROVIDERS } from '../../shared/squad-gear.ts'
import { inBackground } from '../engine/in-background.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import type { SquadGearStore } from './squad-gear-catalog.ts'

interface StartupImportOptions {
  store: ObservationStore
  catalog: SquadGearStore
  bindings: ClientBindings
  demo: boolean
}

/** Imports every account's squads anew, once in each launch, when the account is first seen. */
export function createStartupImports({ store, catalog, bindings, demo }: StartupImportOptions) {
  const startupSquadGearAccounts = new Set<number>()

  async function importSquads(client: ObservedClient, account: SnapshotAccount): Promise<void> {
    const { AccountId: accountId, RslHelperAccountKey: helperAccountKey } = account
    const fail = (sentence: string) => store.event(client, 'error', `Squad gear startup sync failed${sentence}`)
    try {
      const imports = await catalog.syncImports({ accountId, helperAccountKey }, true)
      for (const source of SQUAD_GEAR_PROVIDERS) {
        const issue = imports.issues[source]
        if (issue === undefined) continue
        if (!demo && source === 'rsl-helper' && imports.missingSources.includes(source))
          store.event(client, 'gear-sync', missingDatabase(issue), accountId)
        else if (imports.catalog.sources[source]) fail(` for ${source}: ${issue}`)
      }
    } catch (error) {
      fail(`: ${messageOf(error)}`)
    }
  }

  return function syncStartupSquadGear(client: ObservedClient, account: SnapshotAccount): void {
    const { pid, sessionId, result } = client
    const { AccountId: accountId } = account
    if (startupSquadGearAccounts.has(accountId) || !result?.ok || !result.snapshot.state.StartedUtc) return
    try {
      bindings.admit({ pid, sessionId, accountId })
    } catch {
      return
    }
    startupSquadGearAccounts.add(accountId)
    inBackground('squad gear imports', importSquads(client, account))
  }
}

function missingDatabase(issue: string): string {
  return `RSL Helper database unavailable. ${issue} To link a database, open Account Settings → Gear sync.`
}
