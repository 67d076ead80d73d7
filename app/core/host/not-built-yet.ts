/**
 * Stand-ins for services that are still to come. They own no command, no routine and no records, so every question has
 * its empty answer. Each goes when the real one takes its place.
 */
const nothing: (...anything: unknown[]) => void = () => {}

export const actions = {
  pruneJournal: nothing,
  pendingHoldRead: () => null,
  finishHoldRead: nothing,
  retireClient: nothing,
  stopHost: nothing,
  recoverIdleHost: nothing,
  accountEnabled: () => false,
  accountMode: () => null,
  collectPendingRewards: nothing,
  stop: nothing,
  stopAllHosts: nothing,
  list: () => [],
  sessionToken: '',
  accountSessionTokens: new Map<number, string>(),
}

export const routine = {
  cancelReplacedResumes: nothing,
  observeClient: nothing,
  liveArenaSettings: () => null,
  chain: nothing,
}

export const autoStart = { observe: nothing, forget: nothing }

export const runRewardChecks = nothing
export const scheduleQuestRewardsCheck = nothing
export const schedulePlaytimeRewardsCheck = nothing
