/*
 * Runs the engine's squad gear commands and checks the JSON that they print before anyone uses it.
 * The reply of readSquadGearCommand stays unknown until inspectedTeams, judgedGear or capturedGear
 * has looked at its shape, and each of them throws when the part that it must rely on is wrong.
 */
import { cryptId } from '../../shared/settings/faction-wars.ts'
import {
  fits,
  having,
  INT32_MAX,
  integerIn,
  isRecord,
  list,
  nullable,
  optional,
  rule,
  string,
  textOf,
} from '../../shared/shape.ts'
import type { HeroTypes, SavedTeam, SquadGearValidationResult, SquadMember } from '../../shared/squad-gear.ts'
import { complaintOf, engineCommand } from '../engine/command.ts'

const TIMEOUT_MS = 15_000
const MAX_HEROES = 2048

const engineId = integerIn(1, INT32_MAX)
const heroIds = list(engineId, { max: MAX_HEROES, distinct: true })
const savedTeams = list(having({ id: string, name: string, heroIds, cryptId: optional(nullable(cryptId)) }), {
  max: 256,
  distinct: team => team.id,
})
const heroTypeMap = rule<HeroTypes>('a map of champion types', value => {
  // Keys of a JSON object are strings, so a key counts only in the plain decimal form of its
  // number: "12" passes, while "012" would come back as "12" and is refused.
  const entries = isRecord(value) ? Object.entries(value) : null
  return (
    entries !== null &&
    entries.length <= MAX_HEROES &&
    entries.every(
      ([heroId, typeId]) =>
        String(Number(heroId)) === heroId && fits(engineId, Number(heroId)) && fits(engineId, typeId),
    )
  )
})
const issueList = list(textOf(0, 512))

/** Runs one of the engine's squad gear commands; answers the one JSON document that it prints. */
export async function readSquadGearCommand(exe: string, args: string[], input?: string): Promise<unknown> {
  const result = await engineCommand(exe, args, { timeoutMs: TIMEOUT_MS, input })
  if (!result.ok) throw new Error(complaintOf(result))
  try {
    return JSON.parse(result.stdout)
  } catch (error) {
    throw new Error('The engine returned an invalid squad gear read.', { cause: error })
  }
}

interface InspectedTeams {
  teams: SavedTeam[]
  currentHeroIds: number[] | null
  /** Null when the engine did not name them. */
  heroTypes: HeroTypes | null
}

export function inspectedTeams(reply: unknown): InspectedTeams {
  // A missing currentHeroIds becomes null, which is allowed; missing teams stay undefined and are
  // refused.
  const { teams, currentHeroIds = null, heroTypes } = isRecord(reply) ? reply : {}
  if (!fits(savedTeams, teams)) throw new Error('The engine returned an invalid saved-team list.')
  if (!fits(nullable(heroIds), currentHeroIds)) throw new Error('The engine returned an invalid current team.')
  // Malformed champion types become null here, so that the teams still come through; judgedGear
  // throws on the same fault.
  return { teams, currentHeroIds, heroTypes: fits(heroTypeMap, heroTypes) ? heroTypes : null }
}

/** What the game says of the gear of exactly these members. */
export function judgedGear(reply: unknown, members: readonly SquadMember[]): SquadGearValidationResult {
  const { issues, heroTypes, ...counts } = isRecord(reply) ? reply : {}
  const champions = members.length
  const items = members.flatMap(member => member.artifactIds).length
  // The engine must have counted just what was sent: for 5 members with 9 artifacts each it has to
  // answer 5 champions and 45 items.
  if (counts.champions !== champions || counts.items !== items || !fits(issueList, issues))
    throw new Error('The engine returned an invalid gear validation.')
  const types = heroTypes ?? {}
  if (!fits(heroTypeMap, types)) throw new Error('The engine returned invalid champion types for gear validation.')
  return { champions, items, issues, heroTypes: types }
}

/** The gear of exactly the champions that were asked about; what it consists of is the catalog's to judge. */
export function capturedGear(reply: unknown, asked: readonly number[]): unknown[] {
  const members = isRecord(reply) && Array.isArray(reply.members) ? reply.members : []
  const captured = new Set(members.map(member => (isRecord(member) ? member.heroId : null)))
  // Equal length and every asked ID found leave no room for extra members as long as the asked IDs
  // are distinct: [1, 2] answered by [1, 1] has the right length but lacks 2.
  if (members.length !== asked.length || !asked.every(heroId => captured.has(heroId)))
    throw new Error('The captured gear does not match the selected champion IDs.')
  return members
}
