import type { QuestTeam } from '../arena/quest-teams.ts'

/** The presets of three quest rounds, 0 where none is chosen yet; empty without a lineup. */
export type Lineup = number[]

export const ROUNDS = [0, 1, 2]

/** The lineup with a round’s choice. When nothing is left of it there is none. */
export function chooseForRound(lineup: Lineup, round: number, preset: number): Lineup {
  const chosen = ROUNDS.map(other => (other === round ? preset : (lineup[other] ?? 0)))
  return chosen.some(Boolean) ? chosen : []
}

/** Nobody fights twice: a team is kept from a round while one of its champions is in another. */
export function isTaken(team: QuestTeam, lineup: Lineup, round: number, teams: QuestTeam[]): boolean {
  if (lineup[round] === team.id) return false
  const others = teams.filter(({ id }) => lineup.some((chosen, other) => other !== round && chosen === id))
  return others.some(other => other.heroIds.some(hero => team.heroIds.includes(hero)))
}
