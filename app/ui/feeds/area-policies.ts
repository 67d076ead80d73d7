import { validatedSource } from './account-identity.ts'
import { type AccountPolicySource, type AccountPolicyState, useAccountPolicy } from './account-policy.ts'
import type { Client } from './workspace-mirror.ts'

/* The records whose stores take partial updates, answer with the whole record and announce it unchanged. */

export interface AreaPolicy<Value> extends AccountPolicyState<Value> {
  /** Whether the account can be asked now */
  open: boolean
}

export function useFactionWarsPolicy(client: Client) {
  const { getFactionWarsSettings: load, saveFactionWarsSettings: save } = window.api
  return useAreaPolicy(client, { policy: 'faction-wars', load, save })
}

export function useDungeonReplayPolicy(client: Client) {
  const { getDungeonReplaySettings: load, saveDungeonReplaySettings: save } = window.api
  return useAreaPolicy(client, { policy: 'dungeon-replay', load, save })
}

export function useForgePolicy(client: Client) {
  const { getForgeSettings: load, saveForgeSettings: save } = window.api
  return useAreaPolicy(client, { policy: 'forge', load, save })
}

export function useLiveArenaPolicy(accountId: number | undefined) {
  const { getLiveArenaSettings: load, saveLiveArenaSettings: save } = window.api
  return useAccountPolicy({ accountId, identity: '', open: true, policy: 'live-arena', load, save })
}

function useAreaPolicy<Value>(
  client: Client,
  record: Pick<AccountPolicySource<Value, Partial<Value>>, 'policy' | 'load' | 'save'>,
): AreaPolicy<Value> {
  const source = validatedSource(client)
  return { ...useAccountPolicy<Value>({ ...source, ...record }), open: source.open }
}
