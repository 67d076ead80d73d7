import { use } from 'react'
import { questTeamPreset } from '../../../shared/settings/arena.ts'
import { fits } from '../../../shared/shape.ts'
import type { ArenaArea, SquadGearAreaView } from '../../../shared/squad-gear.ts'
import { useAnswer } from '../../feeds/answer.ts'
import { IsReadContext } from '../../feeds/policy-gate.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'

/** A team of four that the player saved in the game */
export interface QuestTeam {
  id: number
  name: string
  heroIds: number[]
  /** What kinds of champions these are */
  typeIds: number[]
}

/** The saved teams that can be chosen for quest fights: null while the game is asked, none when it does not tell. */
export function useQuestTeams({ identity, sessionId }: Client, area: ArenaArea): QuestTeam[] | null {
  const accountId = identity?.accountId
  const { answer, error } = useAnswer({
    about: accountId === undefined ? null : `${accountId}:${sessionId}`,
    chance: use(IsReadContext),
    ask: () => window.api.getSquadGearArea(accountId ?? 0, area),
    isWhole: ({ teamIssue }) => teamIssue === null,
  })
  if (answer) return questTeamsIn(answer)
  return accountId === undefined || error !== null ? [] : null
}

export function questTeamsIn({ teams, teamIssue, heroTypes }: SquadGearAreaView): QuestTeam[] {
  if (teamIssue !== null) return []
  return teams
    .map(team => ({ ...team, id: Number(team.id), typeIds: team.heroIds.map(id => heroTypes[id] ?? 0) }))
    .filter(({ id, heroIds }) => fits(questTeamPreset, id) && heroIds.length === 4)
}
