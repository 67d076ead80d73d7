import { arenaSpeedAuraPercent, type ChampionAuraTable, championFamilyBase } from '../../../shared/champions.ts'
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { ArenaDraft, SnapshotState } from '../../../shared/snapshot/snapshot.ts'
import { aurasOfChampion } from '../../words/champion-auras.ts'

const BAN = 3
const LEADER = 4
const OPEN = -1
const TEAM = 5

export interface LiveArenaChoice {
  kind: 'ban' | 'leader'
  /** From 0 */
  slot: number
  /** The champion’s type id */
  id: number
}

/** The draft that the game shows, when it is our turn in it */
export function openDraft({ Arena, Capabilities }: SnapshotState): ArenaDraft | null {
  const isRead = Capabilities.some(({ Id, Status }) => Id === 'arena.draft' && Status === 'available')
  return isRead && !Arena?.DraftError && Arena?.Draft?.OurTurn ? Arena.Draft : null
}

interface ChoiceFacts {
  draft: ArenaDraft
  policy: LiveArenaPolicy
  auras: ChampionAuraTable | null | undefined
}

/** Whom to ban, or who leads. The manual leaders have no part in it: a draft tells only of what type its champions are. */
export function suggestLiveArenaChoice({ draft, policy, auras }: ChoiceFacts): LiveArenaChoice | null {
  if (draft.Phase === BAN && draft.EnemyBannedSlot === OPEN) return chooseBan(draft.EnemyTypeIds, policy.banPriority)
  const { OurTypeIds, OurBannedSlot, OurLeaderSlot } = draft
  if (draft.Phase !== LEADER || OurLeaderSlot !== OPEN || !(OurBannedSlot >= 0 && OurBannedSlot < TEAM)) return null
  const speedOf = (typeId: number) => (policy.autoSpeedAura ? arenaSpeedAuraPercent(aurasOfChampion(typeId, auras)) : 0)
  return chooseLeader(OurTypeIds, OurBannedSlot, speedOf)
}

/** The most feared champion; without one of them the first. */
function chooseBan(typeIds: number[], banPriority: number[]): LiveArenaChoice | null {
  if (!isTeam(typeIds)) return null
  const families = typeIds.map(championFamilyBase)
  const feared = banPriority.find(family => families.includes(championFamilyBase(family)))
  return choice('ban', typeIds, feared === undefined ? 0 : families.indexOf(championFamilyBase(feared)))
}

/** The fastest one that is left, else the first. */
function chooseLeader(typeIds: number[], banned: number, speedOf: (typeId: number) => number): LiveArenaChoice | null {
  if (!isTeam(typeIds)) return null
  const slots = [0, 1, 2, 3, 4].filter(slot => slot !== banned)
  const speeds = typeIds.map(speedOf)
  const best = Math.max(...slots.map(slot => speeds[slot] ?? 0))
  return choice('leader', typeIds, slots.find(slot => speeds[slot] === best) ?? 0)
}

function isTeam(typeIds: number[]): boolean {
  return typeIds.length === TEAM && typeIds.every(typeId => typeId > 0)
}

function choice(kind: LiveArenaChoice['kind'], typeIds: number[], slot: number): LiveArenaChoice {
  return { kind, slot, id: typeIds[slot] ?? 0 }
}
