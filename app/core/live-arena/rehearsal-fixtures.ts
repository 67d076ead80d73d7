/*
 * Builds sample data that follows a given policy: our roster, the opponent's roster, and an inbox
 * of three refills that expire at set distances from a fixed start. Power rises with the place in
 * a roster.
 */
import { championFamilyBase } from '../../shared/champions.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import type { ArenaInboxItem } from '../../shared/snapshot/snapshot.ts'
import { DAY_MS, stamp } from '../../shared/time.ts'
import type { DraftHero } from './draft-selection.ts'

export const fixtureStart = Date.parse('2026-01-01T12:00:00Z')

const MAX_ROSTER = 16
const sampleTypes = [3560, 8750, 4750, 8210, 7500, 4420, 8350, 1430, 1440, 3870, 4010, 30, 10, 40, 90, 60]
const opponentTypes = [210, 220, 230, 240, 250, 260, 270, 280, 290, 300]
const DEFAULT_MARK = 100

/** The champions that the policy names, then others; the first one is there twice. */
export function fixtureRoster({ roles, leaderPriority, selectedTags }: LiveArenaPolicy): DraftHero[] {
  const configured = [...new Set([...roles.flatMap(role => role.championIds), ...leaderPriority])]
  // Lies above every configured id, so fillers cannot collide: with 5 and 1200 configured it is
  // 1201, and place 2 gets 1203. Configured ids beyond the sixteenth are left out.
  const fresh = Math.max(1000, ...configured) + 1
  const marker = selectedTags[0] ?? DEFAULT_MARK
  const roster = sampleTypes.map((typeId, place) => ({
    instanceId: configured[place] ?? fresh + place,
    typeId,
    power: powerAt(place),
    marker,
  }))
  const [first] = roster as [DraftHero]
  // The second copy shares the typeId but needs its own instanceId; its power is 20,250 against
  // 20,000.
  const instanceId = Math.max(...roster.map(hero => hero.instanceId)) + 100
  return [...roster, { ...first, instanceId, power: powerAt(0) + 250 }]
}

/** It has our first champion, and everybody whom the policy would ban. */
export function fixtureOpponents({ banPriority }: LiveArenaPolicy): DraftHero[] {
  // Order matters, because only the first sixteen families stay: fillers are cut before bans.
  // Mapping comes before the set, so two types of one family count once.
  const families = [...new Set([...sampleTypes.slice(0, 1), ...banPriority, ...opponentTypes].map(championFamilyBase))]
  return families
    .slice(0, MAX_ROSTER)
    .map((typeId, place) => ({ instanceId: 2001 + place, typeId, power: powerAt(place), marker: 0 }))
}

function powerAt(place: number): number {
  return 20_000 + 750 * place
}

/**
 * Half a day after the noon start is midnight, so the first refill expires as 2 January begins in
 * UTC.
 */
export const fixtureInbox: readonly ArenaInboxItem[] = [refill(701, 5, 0.5), refill(702, 10, 3), refill(703, 5, 4)]

function refill(ItemId: number, Tokens: number, days: number): ArenaInboxItem {
  return { ItemId, ResourceTypeId: 7, Tokens, ExpiresUtc: stamp(fixtureStart + days * DAY_MS) }
}
