import type { ChampionAuraTable } from '../../shared/champions.ts'
import type { DraftHistory, DraftTeam } from '../../shared/live-arena-history.ts'
import type { LiveDraft, LiveHero, LivePlayerCard, SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import { type DraftFacts, type DraftHero, TEAM_SIZE } from './draft-selection.ts'

const phases = { 2: 'pick', 3: 'ban', 4: 'leader' } as const

/** Null while nobody picks, bans or leads. */
export function draftFacts(draft: LiveDraft, leaderAuras: ChampionAuraTable | null): DraftFacts | null {
  const phase = phases[draft.Phase as keyof typeof phases]
  if (!phase) return null
  const { OurHeroes, EnemyHeroes, LeagueId } = draft
  const powerOrder = draft.PowerOrder ?? []
  const selfPicks = OurHeroes.map(hero => ({ ...heroOf(hero), powerRank: rankOf(hero, powerOrder) }))
  const opponentPicks = EnemyHeroes.map(heroOf)
  const candidates = (draft.Candidates ?? []).map(one => ({
    ...heroOf(one),
    marker: one.Marker,
    powerRank: one.PowerRank,
  }))
  const isOurs = draft.OurTurn === true && (phase !== 'pick' || draft.CanConfirm === false)
  return {
    phase,
    tier: LeagueId > 20 ? 'gold' : LeagueId > 10 ? 'silver' : 'bronze',
    selfPicks,
    opponentPicks,
    selfBan: heroIn(EnemyHeroes, draft.EnemyBannedSlot),
    opponentBan: heroIn(OurHeroes, draft.OurBannedSlot),
    selfLeader: heroIn(OurHeroes, draft.OurLeaderSlot),
    opponentLeader: heroIn(EnemyHeroes, draft.EnemyLeaderSlot),
    turn: isOurs ? 'self' : 'opponent',
    turnId: `${draft.Phase}:${draft.Revision}:${selfPicks.length}:${opponentPicks.length}`,
    deadlineMs: instantOf(draft.TurnEndsAtUtc),
    requiredCount: phase === 'pick' ? picksInTurn(draft) : 1,
    legalCandidates: { pick: candidates, ban: opponentPicks, leader: selfPicks }[phase],
    leaderAuras,
  }
}

/** Who starts picks one, then both pick two at a time, and the other one picks the last. */
function picksInTurn({ WeStarted, OurHeroes }: LiveDraft): number | null {
  if (WeStarted === null) return null
  return OurHeroes.length === (WeStarted ? 0 : TEAM_SIZE - 1) ? 1 : 2
}

function heroOf({ InstanceId, TypeId }: LiveHero): DraftHero {
  return { instanceId: InstanceId, typeId: TypeId }
}

function rankOf({ InstanceId }: LiveHero, powerOrder: number[]): number | null {
  const rank = powerOrder.indexOf(InstanceId)
  return rank < 0 ? null : rank
}

function heroIn(team: LiveHero[], slot: number | null): number | null {
  return (slot !== null && team[slot]?.InstanceId) || null
}

/** The draft as it is remembered. */
export function draftHistoryOf(draft: LiveDraft, { DisplayName }: SnapshotAccount): DraftHistory {
  const player = teamOf(draft.OurPlayer, draft.OurHeroes, draft.OurBannedSlot)
  const ownName = DisplayName?.trim().slice(0, 100) || null
  return {
    player: { ...player, playerName: player.playerName ?? ownName },
    opponent: teamOf(draft.EnemyPlayer, draft.EnemyHeroes, draft.EnemyBannedSlot),
  }
}

function teamOf(card: LivePlayerCard | null, heroes: LiveHero[], slot: number | null): DraftTeam {
  return {
    playerName: card?.Name ?? null,
    clanName: card?.ClanName ?? null,
    championIds: heroes.map(hero => hero.TypeId),
    bannedSlot: slot !== null && heroes[slot] ? slot : null,
  }
}
