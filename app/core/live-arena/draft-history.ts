import { isDeepStrictEqual } from 'node:util'
import type { DraftHistory, DraftTeam } from '../../shared/live-arena-history.ts'

/** While the draft closes, it may show fewer picks than before, or no ban. */
export function mergeHistory(earlier: DraftHistory | undefined, seen: DraftHistory): DraftHistory {
  return {
    player: mergeHistoryTeam(earlier?.player, seen.player),
    opponent: mergeHistoryTeam(earlier?.opponent, seen.opponent),
  }
}

function mergeHistoryTeam(earlier: DraftTeam | undefined, seen: DraftTeam): DraftTeam {
  if (!earlier) return seen
  const { championIds, bannedSlot } = seen.championIds.length < earlier.championIds.length ? earlier : seen
  const isSameTeam = isDeepStrictEqual(championIds, earlier.championIds)
  return {
    playerName: seen.playerName ?? earlier.playerName,
    clanName: seen.clanName ?? earlier.clanName,
    championIds,
    bannedSlot: bannedSlot ?? (isSameTeam ? earlier.bannedSlot : null),
  }
}
