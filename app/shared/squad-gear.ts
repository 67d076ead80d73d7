/** The outside tools whose presets become gear squads, in the order in which they are asked. */
export const SQUAD_GEAR_PROVIDERS = ['xtender', 'gestal', 'rsl-helper'] as const

export type SquadGearProvider = (typeof SQUAD_GEAR_PROVIDERS)[number]

/** A champion with the artifacts that it is to wear. */
export interface SquadMember {
  heroId: number
  artifactIds: readonly number[]
}

export interface GearSquad {
  /** Stays the same when the squad is imported again; what is assigned to an area names it. */
  id: string
  name: string
  /** "native" for gear that was captured from the game. */
  source: SquadGearProvider | 'native'
  /** The tool's own id of the preset. */
  sourceId: string | null
  /** The tool's folders around the preset, outermost first. */
  category: readonly string[]
  /** The area for which native gear was captured. */
  area: string | null
  members: readonly SquadMember[]
}

/** The file that a provider's squads came from last, and when. */
interface SquadGearLink {
  path: string
  syncedAt: string
}

/** What one account can wear. */
export interface SquadGearCatalog {
  squads: readonly GearSquad[]
  sources: Readonly<Partial<Record<SquadGearProvider, SquadGearLink>>>
}

export interface SquadGearImports {
  catalog: SquadGearCatalog
  /** Why a provider could not be imported. */
  issues: Partial<Record<SquadGearProvider, string>>
  /** What each provider calls the account's file. */
  expectedFiles: Record<SquadGearProvider, string>
}

/** What is assigned to an area: a team that is saved in the game, and gear for it. */
export interface SquadGearSelection {
  /** Null keeps the team that the game has; for Tag Team Arena three presets, joined by commas. */
  teamId: string | null
  /** Null keeps the gear that the champions wear. */
  squadId: string | null
  /** Whose gear is changed in Live Arena: the champions with the draft's tags, or the team's. */
  liveScope: 'tags' | 'preset'
}

/** A team that is saved in the game. */
export interface SavedTeam {
  id: string
  name: string
  heroIds: number[]
  /** The crypt to which a Faction Wars team belongs. */
  cryptId?: number | null
}

/** Type ids of champions by the ids of the owned ones. */
export type HeroTypes = Record<string, number>

/** What the game shows of an account's teams for an area. */
export interface SquadGearObservation {
  teams: SavedTeam[]
  /** The team that the game would field now. */
  currentHeroIds: number[] | null
  /** The champions that the Live Arena draft may pick; null in every other area. */
  liveTagHeroIds: number[] | null
  heroTypes: HeroTypes
  /** Why the teams could not be read. */
  teamIssue: string | null
}

export interface SquadGearAreaView extends SquadGearObservation {
  selection: SquadGearSelection
  /** What is assigned to each Faction Wars crypt, by its number. */
  cryptSelections?: Record<string, SquadGearSelection>
}

export interface SquadGearValidationResult {
  /** How many champions and artifacts the game was asked about. */
  champions: number
  items: number
  issues: string[]
  heroTypes: HeroTypes
}

const ARENA_AREAS = ['classic-arena', 'tag-team-arena', 'live-arena'] as const

export type ArenaArea = (typeof ARENA_AREAS)[number]

/** In the arenas gear may cover a part of the team; everywhere else it must fit the team exactly. */
export function isArenaArea(area: string): area is ArenaArea {
  return ARENA_AREAS.includes(area as ArenaArea)
}

/** The three presets of a Tag Team Arena assignment; null unless they are valid and distinct. */
export function tagPresetIds(teamId: string | null): number[] | null {
  if (!teamId || !/^1\d\d(,1\d\d){2}$/.test(teamId)) return null
  const presets = teamId.split(',').map(Number)
  const valid = presets.every(preset => preset >= 101 && preset <= 115) && new Set(presets).size === 3
  return valid ? presets : null
}

/** The champions of the assigned team; null without one, and when the game does not list it as it must be. */
export function presetHeroIds(
  { teamId }: Pick<SquadGearSelection, 'teamId'>,
  { teams }: Pick<SquadGearObservation, 'teams'>,
  area: string,
): number[] | null {
  if (teamId === null) return null
  const heroesOf = (id: string) => teams.find(team => team.id === id)?.heroIds ?? null
  if (area !== 'tag-team-arena') return heroesOf(teamId)
  const rounds = tagPresetIds(teamId)?.map(preset => heroesOf(String(preset)) ?? []) ?? []
  const heroes = new Set(rounds.flat())
  return rounds.every(round => round.length === 4) && heroes.size === 12 ? [...heroes] : null
}
