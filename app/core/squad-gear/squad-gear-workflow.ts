/*
 * Shows, validates and captures squad gear through engine commands, tied to one run of the
 * client's process. Each request takes a binding from begin, and after a wait for the roster or
 * the engine assertFresh confirms the start time of the process, so that an answer from before a
 * restart is dropped. The teams, tags and champion types that the requests build on come from
 * observe. In a demo, samples take the place of the engine's teams and gear, and validation is
 * refused.
 */
import { messageOf } from '../../shared/message-of.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { isEligible, type RosterReading } from '../../shared/snapshot/roster.ts'
import type {
  HeroTypes,
  SquadGearAreaView,
  SquadGearCatalog,
  SquadGearObservation,
  SquadGearSelection,
  SquadGearValidationResult,
} from '../../shared/squad-gear.ts'
import type { ClientBinding, ClientBindings } from '../observation/client-binding.ts'
import { findSquad } from './battle-squads.ts'
import { captureHeroIds, gearValidationScope, requiresFullGear } from './gear-scope.ts'
import type { SquadGearAreas } from './squad-gear-areas.ts'
import type { SquadGearStore } from './squad-gear-catalog.ts'
import { capturedGear, inspectedTeams, judgedGear, readSquadGearCommand } from './squad-gear-command.ts'

interface SquadGearWorkflowOptions {
  bindings: ClientBindings
  catalog: SquadGearStore
  areas: SquadGearAreas
  readRoster: (request: AccountIdentity) => Promise<RosterReading>
  /** The tags of the champions that the Live Arena draft may pick. */
  selectedTags: (accountId: number) => readonly number[]
  demo: boolean
  exe: string
}

export type SquadGearWorkflow = ReturnType<typeof createSquadGearWorkflow>

/** What squad gear asks of the running game. Every answer holds only for the game process that gave it. */
export function createSquadGearWorkflow({
  bindings,
  catalog,
  areas,
  readRoster,
  selectedTags,
  demo,
  exe,
}: SquadGearWorkflowOptions) {
  function begin(request: AccountIdentity): ClientBinding {
    const binding = bindings.admit(request)
    // assertFresh has the start time confirmed later, so a binding without one could not reveal a
    // restart.
    if (!binding.startedUtc) throw new Error('The account process lifetime is unknown.')
    return binding
  }

  function assertFresh(binding: ClientBinding, doing: string): void {
    bindings.confirm(binding, `The account process changed ${doing}.`, ['startedUtc'])
  }

  function ask(mode: string, { identity }: ClientBinding, argument: string, input?: string): Promise<unknown> {
    // The last argument depends on the mode: the area for inspect, full or farming for validate,
    // the comma-joined champion IDs for capture. Validating account 70001 in process 7001 gives
    // --squad-gear-validate 7001 70001 full, with the members as JSON in the input.
    const args = [`--squad-gear-${mode}`, String(identity.pid), String(identity.accountId), argument]
    return readSquadGearCommand(exe, args, input)
  }

  async function observe(binding: ClientBinding, area: string): Promise<SquadGearObservation> {
    const { identity } = binding
    const isLive = area === 'live-arena'
    const tags = isLive ? selectedTags(identity.accountId) : []
    // The roster is read just when something needs it: a demo builds its team from it, and tags
    // can be matched only against its champions.
    const roster = demo || tags.length > 0 ? await readRoster(identity) : null
    assertFresh(binding, 'while reading squad gear')
    const eligible = roster?.Heroes.filter(isEligible) ?? []
    const tagged = eligible.filter(hero => tags.includes(hero.Marker)).map(hero => hero.Id)
    // Null says that the area does not go by tags; an empty list says that the Live Arena found no
    // eligible champion with one of them.
    const liveTagHeroIds = isLive ? tagged : null
    const heroTypes = roster && Object.fromEntries(roster.Heroes.map(hero => [hero.Id, hero.TypeId]))
    const teams = demo ? sampleTeam(eligible.map(hero => hero.Id)) : await readTeams(binding, area)
    assertFresh(binding, 'while reading squad gear')
    // Types from the roster win over those that the engine named; with neither, the map is empty.
    return { ...teams, liveTagHeroIds, heroTypes: heroTypes ?? teams.heroTypes ?? {} }
  }

  /** Without the saved teams an area can still be shown, and says why they are missing. */
  async function readTeams(binding: ClientBinding, area: string): Promise<ObservedTeams> {
    // A complaint of the engine and a malformed reply both end up as teamIssue. The freshness
    // check stays outside this try, so a restart still rejects the whole request.
    try {
      return { ...inspectedTeams(await ask('inspect', binding, area)), teamIssue: null }
    } catch (error) {
      return { teams: [], currentHeroIds: null, heroTypes: null, teamIssue: messageOf(error) }
    }
  }

  return {
    async area(request: AccountIdentity, area: string): Promise<SquadGearAreaView> {
      const { accountId } = request
      const view = { ...(await observe(begin(request), area)), selection: areas.get(accountId, area) }
      return area === 'faction-wars' ? { ...view, cryptSelections: cryptSelections(areas, accountId) } : view
    },

    async validate(
      request: AccountIdentity,
      area: string,
      selection: SquadGearSelection,
    ): Promise<SquadGearValidationResult> {
      const binding = begin(request)
      // A missing squad and a demo are both refused before observe, so neither costs a roster read
      // or an engine command.
      const squad = findSquad(catalog.get(request.accountId), area, selection.squadId)
      if (!squad) throw new Error('SQUAD_GEAR_MISSING: The selected squad is unavailable.')
      if (demo) throw new Error('Gear validation requires a live Raid client.')
      const { members, issues } = gearValidationScope(selection, await observe(binding, area), area, squad)
      // With no members to judge the engine is not asked, and the issues of the scope are the
      // whole answer.
      if (members.length === 0) return { champions: 0, items: 0, issues, heroTypes: {} }
      const mode = requiresFullGear(area) ? 'full' : 'farming'
      const reply = await ask('validate', binding, mode, JSON.stringify(members))
      assertFresh(binding, 'during gear validation')
      const judged = judgedGear(reply, members)
      return { ...judged, issues: [...issues, ...judged.issues] }
    },

    async capture(
      request: AccountIdentity,
      area: string,
      name: string,
      selection: SquadGearSelection,
    ): Promise<SquadGearCatalog> {
      const binding = begin(request)
      const observation = await observe(binding, area)
      const squad = findSquad(catalog.get(request.accountId), area, selection.squadId)
      // A capture needs no existing squad; null tells captureHeroIds that there is none.
      const squadHeroIds = squad?.members.map(member => member.heroId) ?? null
      const heroIds = captureHeroIds(selection, observation, area, squadHeroIds)
      const reply = demo ? sampleGear(heroIds) : await ask('capture', binding, heroIds.join())
      // This check and capturedGear both run before saveSnapshot is called, so a refused capture
      // leaves the catalog as it was.
      assertFresh(binding, 'while capturing squad gear')
      return catalog.saveSnapshot(request.accountId, { name, area, members: capturedGear(reply, heroIds) })
    },
  }
}

type ObservedTeams = Pick<SquadGearObservation, 'teams' | 'currentHeroIds' | 'teamIssue'> & {
  heroTypes: HeroTypes | null
}

/**
 * The types can stay null because observe reads the roster in a demo and takes them from there.
 */
function sampleTeam(heroIds: number[]): ObservedTeams {
  const team = { id: 'demo-current', name: 'Sample team', heroIds }
  return { teams: [team], currentHeroIds: heroIds, heroTypes: null, teamIssue: null }
}

function sampleGear(heroIds: number[]): unknown {
  // Champion 12 gets the single artifact 121; the factor of ten keeps the artifact IDs of
  // different champions apart.
  return { members: heroIds.map(heroId => ({ heroId, artifactIds: [heroId * 10 + 1] })) }
}

/** What is assigned to each crypt, by its number. */
function cryptSelections(areas: SquadGearAreas, accountId: number): Record<string, SquadGearSelection> {
  // The key faction-wars:501 comes out as 501. The area's own key, faction-wars, lacks the colon
  // and is left out.
  const prefix = 'faction-wars:'
  const crypts = Object.entries(areas.read(accountId)).filter(([key]) => key.startsWith(prefix))
  return Object.fromEntries(crypts.map(([key, selection]) => [key.slice(prefix.length), selection]))
}
