import { messageOf } from '../../shared/message-of.ts'
import {
  type ArenaArea,
  type GearSquad,
  isArenaArea,
  type SquadGearSelection,
  type SquadMember,
  tagPresetIds,
} from '../../shared/squad-gear.ts'
import {
  type BattleSquad,
  battleArea,
  battleSquads,
  type FightRequest,
  findSquad,
  isStageSquadArea,
} from './battle-squads.ts'
import { presetOf, type SquadGearAreas, selectionOf } from './squad-gear-areas.ts'
import type { SquadGearStore } from './squad-gear-catalog.ts'

interface IronTwinsSquad {
  /** The number of the saved team; 0 keeps the one that the game has. */
  presetId: number
  members: readonly SquadMember[]
}

interface ArenaSquad {
  members: readonly SquadMember[]
  /** Whose gear is changed: the team that fights, or in Live Arena the tagged champions or those of a saved team. */
  liveScope: 'active' | 'tags' | 'preset'
  presetId: number
  liveTags: readonly number[]
  /** The teams of the three rounds of Tag Team Arena. */
  tagPresetIds?: number[]
}

interface ActionSquadOptions {
  catalog: Pick<SquadGearStore, 'get'>
  areas: Pick<SquadGearAreas, 'read'>
  /** The tags of the champions that the Live Arena draft may pick. */
  selectedTags: (accountId: number) => readonly number[]
}

const MAX_ARENA_MEMBERS = 512

class SquadMissing extends Error {}

export type ActionSquads = ReturnType<typeof createActionSquads>

/** The teams and the gear that actions take along to their fights, and whether they can. */
export function createActionSquads({ catalog, areas, selectedTags }: ActionSquadOptions) {
  function assignedSquad(accountId: number, area: string, { squadId }: SquadGearSelection): GearSquad | null {
    return squadId === null ? null : findSquad(catalog.get(accountId), area, squadId)
  }

  function getIronTwinsSquad(accountId: number): IronTwinsSquad | null {
    const selection = selectionOf(areas.read(accountId), 'iron-twins')
    const { teamId, squadId } = selection
    if (teamId === null && squadId === null) return null
    const presetId = presetOf('iron-twins', teamId)
    if (presetId === null) throw new Error('The assigned Iron Twins preset is invalid.')
    const members = assignedSquad(accountId, 'iron-twins', selection)?.members ?? []
    if (squadId !== null && (members.length < 1 || members.length > 5))
      throw new Error('The assigned Iron Twins squad needs one to five champions.')
    return { presetId, members }
  }

  function getArenaSquad(accountId: number, area: ArenaArea): ArenaSquad | null {
    const selection = selectionOf(areas.read(accountId), area)
    const squad = assignedSquad(accountId, area, selection)
    if (selection.squadId !== null && !squad)
      throw new SquadMissing('The assigned squad is unavailable. Choose a replacement in the Team tab.')
    const team = fieldedTeam(area, selection)
    const members = squad?.members.filter(member => member.artifactIds.length > 0) ?? []
    if (members.length === 0 && !team) return null
    if (members.length > MAX_ARENA_MEMBERS) throw new Error('The assigned Arena squad exceeds the 512-champion limit.')
    if (area === 'live-arena') return { members, ...draftScope(selection, selectedTags(accountId)) }
    return { members, liveScope: 'active', presetId: 0, liveTags: [], ...team }
  }

  function getBattleSquads(accountId: number, request: FightRequest): BattleSquad[] | null {
    const area = battleArea(request)
    if (!area || !isStageSquadArea(area)) return null
    const squads = battleSquads(areas.read(accountId), () => catalog.get(accountId), area)
    return squads.length > 0 ? squads : null
  }

  /** Why the fight cannot have its assigned team and gear; null when nothing is in the way. */
  function squadGearBlock(accountId: number, request: FightRequest): string | null {
    const area = battleArea(request)
    if (!area) return null
    try {
      if (isArenaArea(area)) getArenaSquad(accountId, area)
      else if (area === 'iron-twins') getIronTwinsSquad(accountId)
      else getBattleSquads(accountId, request)
      return null
    } catch (error) {
      const code = error instanceof SquadMissing ? 'SQUAD_GEAR_MISSING' : 'SQUAD_GEAR_SETTINGS_UNREADABLE'
      return `${code}: ${messageOf(error)}`
    }
  }

  /** Answers for every task of one look at an account why its fight is blocked: each file is asked once. */
  function squadGearBlocks(accountId: number): (request: FightRequest) => string | null {
    const seen = createActionSquads({
      catalog: { get: once(() => catalog.get(accountId)) },
      areas: { read: once(() => areas.read(accountId)) },
      selectedTags,
    })
    return request => seen.squadGearBlock(accountId, request)
  }

  return { getIronTwinsSquad, getArenaSquad, getBattleSquads, squadGearBlock, squadGearBlocks }
}

function once<T>(ask: () => T): () => T {
  let answer: { value: T } | undefined
  return () => {
    answer ??= { value: ask() }
    return answer.value
  }
}

/** The saved team that the action fields. A Live Arena team is drafted. */
function fieldedTeam(area: ArenaArea, { teamId }: SquadGearSelection): Partial<ArenaSquad> | null {
  if (teamId === null || area === 'live-arena') return null
  if (area === 'tag-team-arena') {
    const rounds = tagPresetIds(teamId)
    if (!rounds) throw new Error('Choose three distinct Tag Arena presets in the Team tab.')
    return { tagPresetIds: rounds }
  }
  const presetId = presetOf(area, teamId)
  if (presetId === null) throw new Error('The assigned Classic Arena preset is invalid.')
  return { presetId }
}

function draftScope({ teamId, liveScope }: SquadGearSelection, tags: readonly number[]): Omit<ArenaSquad, 'members'> {
  if (liveScope === 'tags') return { liveScope, presetId: 0, liveTags: tags }
  const presetId = presetOf('live-arena', teamId)
  if (presetId === null) throw new Error('The assigned Live Arena scope preset is invalid.')
  return { liveScope, presetId, liveTags: [] }
}
