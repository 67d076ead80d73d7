import type { RosterHeroObservation } from '../../app/shared/snapshot/snapshot.ts'
import type { Account } from './account.ts'
import { fighters } from './champions.ts'

export interface WornGear {
  heroId: number
  artifactIds: number[]
}

interface Team {
  id: string
  name: string
  heroIds: number[]
  cryptId?: number
}

const PIECES = 9
/** The first of the teams that all arenas share. */
const ARENA_TEAMS = 101

/** Where the numbers of an area's saved teams begin; longer names come before the names that they begin with. */
const firstTeams: [area: string, first: number][] = [
  ['dungeons-keeps:216', 1301],
  ['dungeons-keeps:217', 1301],
  ['dungeons-keeps', 1501],
  ['classic-arena', ARENA_TEAMS],
  ['tag-team-arena', ARENA_TEAMS],
  ['live-arena', ARENA_TEAMS],
  ['iron-twins', 1101],
  ['doom-tower', 401],
  ['faction-wars', 201],
]

/** The fifteen teams that the account has saved for an area; those for the arenas are of four champions. */
export function savedTeams({ champions }: Account, area: string): Team[] {
  const first = firstTeams.find(([name]) => area.startsWith(name))?.[1] ?? 1
  const size = first === ARENA_TEAMS ? 4 : 5
  const ready = fighters(champions)
  return Array.from({ length: 15 }, (_, index) => {
    const heroIds = ready.slice(index * size, (index + 1) * size).map(champion => champion.Id)
    const team = { id: String(first + index), name: `Team ${index + 1}`, heroIds }
    return first === 201 ? { ...team, cryptId: index < 3 ? 501 + index : 502 + index } : team
  }).filter(team => team.heroIds.length > 0)
}

/** What the champions wear now; null when one of them is gone. */
export function captureGear({ champions }: Account, heroIds: number[]): WornGear[] | null {
  const owned = new Set(champions.map(champion => champion.Id))
  if (!heroIds.every(id => owned.has(id))) return null
  return heroIds.map(heroId => ({ heroId, artifactIds: artifactsOf(heroId) }))
}

/** Every piece was made for one champion and keeps its number; others may wear it. */
function artifactsOf(heroId: number): number[] {
  return Array.from({ length: PIECES }, (_, index) => heroId * 10 + index + 1)
}

/** What stands in the way of wearing this gear. A full check also wants every champion out of the vault. */
export function judgeGear({ champions }: Account, members: WornGear[], isFull: boolean): string[] {
  const owned = new Map(champions.map(champion => [champion.Id, champion]))
  return members.flatMap(({ heroId, artifactIds }) => {
    const champion = owned.get(heroId)
    if (!champion) return [`Champion ${heroId} is no longer in the roster.`]
    const lost = artifactIds.filter(id => !owned.has(Math.floor(id / 10)))
    return [...(isFull ? absence(champion) : []), ...lost.map(id => `Artifact ${id} is gone.`)]
  })
}

function absence({ Id, InStorage }: RosterHeroObservation): string[] {
  return InStorage ? [`Champion ${Id} is in the vault.`] : []
}
