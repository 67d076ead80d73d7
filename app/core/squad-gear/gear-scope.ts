import {
  type GearSquad,
  isArenaArea,
  presetHeroIds,
  type SquadGearObservation,
  type SquadGearSelection,
  type SquadMember,
} from '../../shared/squad-gear.ts'

/** Whether the gear must fit the whole team; elsewhere a part of it may be changed. */
export function requiresFullGear(area: string): boolean {
  return area !== 'campaign-quest' && !area.startsWith('dungeons-keeps:') && !isArenaArea(area)
}

/** The champions whose gear is captured; `squadHeroIds` are those of the assigned squad. */
export function captureHeroIds(
  selection: SquadGearSelection,
  observation: SquadGearObservation,
  area: string,
  squadHeroIds: number[] | null,
): number[] {
  const others = area === 'live-arena' ? squadHeroIds : observation.currentHeroIds
  const heroIds = chosenHeroIds(selection, observation, area, others)
  if (!heroIds?.length) throw new Error('No eligible champions are confirmed for this team or tag selection.')
  return heroIds
}

/** The champions of the assigned tags or team, else the given ones. */
function chosenHeroIds(
  selection: SquadGearSelection,
  observation: SquadGearObservation,
  area: string,
  others: number[] | null,
): number[] | null {
  if (area === 'live-arena' && selection.liveScope === 'tags') return observation.liveTagHeroIds
  return selection.teamId === null ? others : presetHeroIds(selection, observation, area)
}

/** Which of the squad's members the game is to judge, and what is wrong with the squad before it does. */
export function gearValidationScope(
  selection: SquadGearSelection,
  observation: SquadGearObservation,
  area: string,
  { members }: GearSquad,
): { members: readonly SquadMember[]; issues: string[] } {
  const required = chosenHeroIds(selection, observation, area, observation.currentHeroIds)
  const isTagged = area === 'live-arena' && selection.liveScope === 'tags'
  const isTeamLost = !isTagged && selection.teamId !== null && required === null
  const issues = isTeamLost ? ['The selected Raid team is unavailable.'] : []
  const geared = isArenaArea(area) ? members.filter(member => member.artifactIds.length > 0) : members
  if (required === null) return { members: geared.length > 0 ? geared : members, issues }
  const team = new Set(required)
  if (isArenaArea(area)) {
    const covered = geared.filter(member => team.has(member.heroId))
    const scope = area === 'live-arena' ? 'Live Arena scope' : 'Raid team'
    if (covered.length === 0) issues.push(`The selected ${scope} has no champions covered by this squad.`)
    return { members: covered, issues }
  }
  const equipped = new Set(members.map(member => member.heroId))
  const missing = [...team].filter(heroId => !equipped.has(heroId))
  const surplus = members.filter(member => !team.has(member.heroId))
  return {
    members,
    issues: [
      ...issues,
      ...missing.map(heroId => `Champion ${heroId} needs a gear assignment for the selected Raid team.`),
      ...surplus.map(({ heroId }) => `Champion ${heroId} is outside the selected Raid team.`),
    ],
  }
}
