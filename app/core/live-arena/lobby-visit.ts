import type { Why } from '../../shared/routine.ts'
import type { LiveLobby, LiveLobbyReward, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import { type ArenaFacts, FRESH_MS, type LiveArenaObservation } from './live-arena-observation.ts'
import { questsToAdvance, rankedQuestRows } from './live-arena-quests.ts'
import { windowClosedUntil } from './live-arena-readiness.ts'
import { liveArenaChestOverlayVisible, liveArenaLobbyReady, villageVisible } from './live-arena-screens.ts'
import { blocked, type LiveArenaTask, ready } from './live-arena-task.ts'
import { isReserved } from './lobby-rewards.ts'
import type { LiveArenaRecord } from './session-record.ts'

interface LobbyVisit {
  state: SnapshotState
  facts: ArenaFacts
  record: LiveArenaRecord | null
  now: number
  /** Until when the ranked window was last seen closed. */
  closedUntil: number
}

/** What comes before a ranked search: a task of its own, or the lobby for the rules of the match. */
type LobbyReading = { task: LiveArenaTask; reward?: LiveLobbyReward } | { observation: LiveArenaObservation }

export function visitLobby(visit: LobbyVisit): LobbyReading {
  const { state, facts, now } = visit
  const { tokens } = facts
  const lobby = state.Arena?.LiveLobby
  if (!lobby) return { task: wayToLobby(visit) }
  if (!liveArenaLobbyReady(state))
    return refuse(['Awaiting Live Arena lobby transition to finish.', 'Live Arena: its lobby opens'])
  if (liveArenaChestOverlayVisible(state)) return { task: ready({ step: 'close-chest', tokens }) }
  const reward = nextReward(lobby, visit)
  if (reward) return reward
  const changesAt = instantOf(lobby.ScheduleChangesAtUtc)
  if (!lobby.WindowOpen && changesAt > now) return refuse(windowClosedUntil(changesAt))
  if (lobby.BattleButtonState === 2) return refuse('A Live Arena regular reward chest is blocking matchmaking.')
  const canSearch = lobby.BattleButtonState === 1 && lobby.BattleButtonEnabled
  if (!lobby.DailyProgress || (tokens > 0 && !canSearch))
    return refuse('Live Arena ranked matchmaking is unavailable in Raid.')
  return { observation: { ...facts, phase: 'lobby', matchId: null, liveBinding: bindLobby(state, facts) } }
}

function wayToLobby({ state, facts, now, closedUntil }: LobbyVisit): LiveArenaTask {
  if (closedUntil > now) return blocked(windowClosedUntil(closedUntil))
  return villageVisible(state)
    ? ready({ step: 'open', tokens: facts.tokens })
    : blocked(['Awaiting a safe foreground to open Live Arena.', 'waits for Bastion'])
}

function nextReward({ Rewards: rewards }: LiveLobby, { facts, record }: LobbyVisit): LobbyReading | null {
  if (!rewards) return null
  const { tokens, ageOf } = facts
  const reward = rewards.find(offered => !isReserved(record, offered, facts))
  if (reward) {
    const { Kind: matchId, Id: revision } = reward
    return { task: ready({ step: 'collect-reward', tokens, matchId, revision }), reward }
  }
  const isOnItsWay = record?.rewards?.some(row => row.confirmedAtMs === undefined && ageOf(row.observedAtMs) < FRESH_MS)
  return isOnItsWay
    ? refuse(['Awaiting Live Arena reward readback.', 'Live Arena: waits for its reward to show'])
    : null
}

/** Everything by which the match that is found here can be told from others. */
function bindLobby(state: SnapshotState, facts: ArenaFacts): LiveArenaObservation['liveBinding'] {
  const { client, observedAtMs, assignedMatchId } = facts
  const lobby = state.Arena?.LiveLobby
  const quests = questsToAdvance(rankedQuestRows(state, observedAtMs))
  return {
    startedUtc: client?.startedUtc,
    previousAssignment: assignedMatchId,
    startBattles: lobby?.DailyProgress?.Battles,
    startVictories: lobby?.DailyProgress?.Victories,
    ...(quests.length > 0 && { advancedQuests: quests }),
  }
}

function refuse(why: Why): LobbyReading {
  return { task: blocked(why) }
}
