import {
  type GearSquad,
  type HeroTypes,
  isArenaArea,
  presetHeroIds,
  type SquadGearObservation,
  type SquadGearSelection,
} from '../../../shared/squad-gear.ts'
import { heroName } from '../../words/squads.ts'

interface GearFacts {
  area: string
  selection: SquadGearSelection
  observation: SquadGearObservation
  /** The squad that is chosen; undefined when it is no longer offered. */
  squad: GearSquad | undefined
  nameOf: (typeId: number) => string
}

interface GearVerdict {
  sentence: string
  /** Every champion of the team has his gear. */
  isComplete?: boolean
  /** The gear cannot be put on, so that the choice cannot be saved. */
  isBlocked?: boolean
}

/** Whose gear is changed; null while the game has not shown it. */
export function targetHeroes({ area, selection, observation, squad }: Omit<GearFacts, 'nameOf'>): number[] | null {
  const team = selection.teamId === null ? observation.currentHeroIds : presetHeroIds(selection, observation, area)
  if (area !== 'live-arena') return team
  if (selection.liveScope === 'tags') return observation.liveTagHeroIds
  return selection.teamId === null ? gearedHeroes(area, squad) : team
}

/** In the arenas a champion without a single artifact brings no gear. */
function gearedHeroes(area: string, squad: GearSquad | undefined): number[] {
  const members = squad?.members ?? []
  return members.filter(({ artifactIds }) => !isArenaArea(area) || artifactIds.length > 0).map(({ heroId }) => heroId)
}

/** What becomes of the gear with this choice. */
export function judgeGear(facts: GearFacts): GearVerdict {
  const { area, selection, observation, squad, nameOf } = facts
  const isArena = isArenaArea(area)
  if (selection.squadId === null) return { sentence: 'Current gear remains equipped.' }
  if (!squad) return blocked('Selected squad is unavailable. Gear changes must be held.')
  const target = targetHeroes(facts)
  if (!target && area !== 'live-arena' && selection.teamId === null)
    return {
      sentence: isArena
        ? 'Applies matching gear from this squad (including partial sets) to your existing selected Raid team.'
        : 'The bot checks the active Raid team before applying gear.',
    }
  if (!target?.length) return blocked('Champion coverage is unavailable. Gear changes must be held.')

  const geared = gearedHeroes(area, squad)
  const missing = target.filter(id => !geared.includes(id))
  const extra = geared.filter(id => !target.includes(id))
  const names = (ids: number[]) => namesOf(ids, observation.heroTypes, nameOf)
  if (isArena)
    return {
      sentence: `Coverage: ${target.length - missing.length}/${target.length} champions. ${missing.length ? `Current gear stays equipped for ${names(missing)}.` : 'All selected champions covered.'}`,
      isComplete: missing.length === 0,
      isBlocked: missing.length === target.length,
    }
  if (missing.length || extra.length || hasTwins(geared) || hasTwins(target))
    return blocked(
      `Squad does not match the observed team. Gear changes must be held. Missing champions: ${names(missing)}. Extra champions: ${names(extra)}.`,
    )
  return { sentence: 'Exact team match. Verify equipment before battle.', isComplete: true }
}

function blocked(sentence: string): GearVerdict {
  return { sentence, isBlocked: true }
}

function namesOf(ids: number[], heroTypes: HeroTypes, nameOf: GearFacts['nameOf']): string {
  return ids.map(id => heroName(id, heroTypes, nameOf)).join(', ') || 'none'
}

function hasTwins(ids: number[]): boolean {
  return new Set(ids).size !== ids.length
}
