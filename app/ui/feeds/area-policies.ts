import { useAccountPolicy } from './account-policy.ts'

/* The records whose stores take partial updates, answer with the whole record and announce it unchanged. */

type AccountId = number | null | undefined

export function useFactionWarsPolicy(accountId: AccountId, identity: string, open: boolean) {
  const { getFactionWarsSettings: load, saveFactionWarsSettings: save } = window.api
  return useAccountPolicy({ accountId, identity, open, policy: 'faction-wars', load, save })
}

export function useDungeonReplayPolicy(accountId: AccountId, identity: string, open: boolean) {
  const { getDungeonReplaySettings: load, saveDungeonReplaySettings: save } = window.api
  return useAccountPolicy({ accountId, identity, open, policy: 'dungeon-replay', load, save })
}

export function useForgePolicy(accountId: AccountId, identity: string, open: boolean) {
  const { getForgeSettings: load, saveForgeSettings: save } = window.api
  return useAccountPolicy({ accountId, identity, open, policy: 'forge', load, save })
}

export function useLiveArenaPolicy(accountId: AccountId) {
  const { getLiveArenaSettings: load, saveLiveArenaSettings: save } = window.api
  return useAccountPolicy({ accountId, identity: '', open: true, policy: 'live-arena', load, save })
}
