import { isDeepStrictEqual } from 'node:util'
import type { LegResult } from '../../shared/observation.ts'
import { type CampaignTeam, campaignTeam } from '../../shared/settings/campaign-team.ts'
import { fits } from '../../shared/shape.ts'
import { isEligible, type RosterHeroObservation, type RosterReading } from '../../shared/snapshot/roster.ts'
import { DAILY_POLICY_FRESH_MS, isFreshTime, stamp } from '../../shared/time.ts'
import type { ClientBinding, ClientBindings, Mark } from '../observation/client-binding.ts'
import type { CampaignTeamStore } from './campaign-team-store.ts'
import type { PatientRequests } from './patient-requests.ts'

/** A roster, with the client that it was read for. */
export interface RosterTicket {
  binding: ClientBinding
  capturedUtc: string
  roster: RosterReading
}

export interface CampaignTeamsOptions {
  bindings: ClientBindings
  store: CampaignTeamStore
  /** A roster that has not come when the time is over counts as a failed read. */
  readRoster: (pid: number, port: number | null, timeoutMs: number) => Promise<LegResult>
  save: PatientRequests['save']
  now?: () => number
}

/** What must stay the same about a client for its roster to hold. */
export const ROSTER_MARKS: Mark[] = ['client', 'port', 'startedUtc']

const CHANGED = 'CAMPAIGN_TEAM_UNAVAILABLE: The roster or client lifetime changed. Refresh the roster.'

/** Reads rosters from the game, and saves a Campaign team only when the account's own roster has it. */
export class CampaignTeams {
  readonly #bindings: ClientBindings
  readonly #store: CampaignTeamStore
  readonly #readRoster: CampaignTeamsOptions['readRoster']
  readonly #save: PatientRequests['save']
  readonly #now: () => number

  constructor({ bindings, store, readRoster, save, now = Date.now }: CampaignTeamsOptions) {
    this.#bindings = bindings
    this.#store = store
    this.#readRoster = readRoster
    this.#save = save
    this.#now = now
  }

  async read(request: unknown): Promise<RosterTicket> {
    const binding = this.#bindings.admit(request)
    const { identity, port, startedUtc } = binding
    if (!startedUtc) throw unavailable('The process lifetime is unknown.')
    const begunUtc = stamp(this.#now())
    // A later one would be too old to be of use.
    const result = await this.#readRoster(identity.pid, port, DAILY_POLICY_FRESH_MS)
    this.#bindings.confirm(binding, CHANGED, ROSTER_MARKS)
    if (!result.ok) throw unavailable(`${result.code}: ${result.message}`)
    this.assertFresh({ binding, capturedUtc: begunUtc })
    const { captured_utc: capturedUtc, state } = result.snapshot
    if (state.StartedUtc !== startedUtc || state.Account?.AccountId !== identity.accountId)
      throw unavailable('The roster belongs to a different account or process lifetime.')
    this.assertFresh({ binding, capturedUtc })
    if (!state.Roster) throw unavailable(String(state.RosterError))
    return { binding, capturedUtc, roster: state.Roster }
  }

  /** Both rosters are fresh at the same moment. */
  async pair(source: unknown, destination: unknown): Promise<[source: RosterTicket, destination: RosterTicket]> {
    for (const request of [source, destination]) this.#bindings.admit(request)
    const tickets = await Promise.all([this.read(source), this.read(destination)])
    for (const ticket of tickets) this.assertFresh(ticket)
    return tickets
  }

  assertFresh({ binding, capturedUtc }: Pick<RosterTicket, 'binding' | 'capturedUtc'>): void {
    this.#bindings.confirm(binding, CHANGED, ROSTER_MARKS)
    if (!isFreshTime(capturedUtc, this.#now())) throw new Error(CHANGED)
  }

  async save(request: unknown, slots: unknown): Promise<CampaignTeam> {
    const { accountId } = this.#bindings.admit(request).identity
    const before = this.#store.settings(accountId)
    const { roster } = await this.read(request)
    const team = selectedHeroes(roster, slots).map(hero => hero.Id)
    return this.#save(() => {
      if (!isDeepStrictEqual(this.#store.settings(accountId), before))
        throw unavailable('The saved team changed while reading. Reload before saving.')
      return isDeepStrictEqual(team, before) ? team : this.#store.save(accountId, team)
    })
  }
}

/** The champions of the slots, which must be there and free to fight. */
function selectedHeroes({ Heroes }: RosterReading, slots: unknown): RosterHeroObservation[] {
  if (!fits(campaignTeam, slots)) throw unavailable('Choose four distinct owned champions in slot order.')
  const heroes = new Map(Heroes.map(hero => [hero.Id, hero]))
  return slots.map((id, index) => {
    const hero = heroes.get(id)
    const slot = `Slot ${index + 1}: champion ${id} is`
    if (!hero) throw unavailable(`${slot} missing from this account's roster.`)
    if (!isEligible(hero)) throw unavailable(`${slot} ineligible (vault or training).`)
    return hero
  })
}

function unavailable(sentence: string): Error {
  return new Error(`CAMPAIGN_TEAM_UNAVAILABLE: ${sentence}`)
}
