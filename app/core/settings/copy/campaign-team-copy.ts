import type { CampaignTeam } from '../../../shared/settings/campaign-team.ts'
import type { CopyRow, CopyWarning } from '../../../shared/settings-copy.ts'
import { isEligible, type RosterHeroObservation, type RosterReading } from '../../../shared/snapshot/roster.ts'

interface TeamCopy {
  /** The destination's own champions, in slot order; null for a slot that has none. */
  slots: (number | null)[]
  rows: CopyRow[]
  warnings: CopyWarning[]
}

/** Finds the champions that take the places of another account's team: each of exactly the same type, without a choice. */
export function copyTeam(
  team: CampaignTeam,
  source: RosterReading,
  destination: RosterReading,
  before: CampaignTeam | null,
): TeamCopy {
  const copy: TeamCopy = { slots: [], rows: [], warnings: [] }
  for (const [index, id] of team.entries()) {
    const hero = source.Heroes.find(one => one.Id === id)
    const matches = destination.Heroes.filter(one => one.TypeId === hero?.TypeId)
    const match = matchFor(hero, matches, copy.slots)
    const place = { area: 'Campaign', key: `slot-${index + 1}` }
    const typeId = `exact TypeId ${hero?.TypeId ?? 'unknown'}`
    if (typeof match === 'string') {
      const champion = `Campaign slot ${index + 1}, source champion ${id}, ${typeId}`
      const message = `${champion}: ${match}. Choose a different team or resolve the destination roster.`
      copy.warnings.push({ ...place, id, code: match, message })
    }
    const current = before?.[index] ?? null
    const next = typeof match === 'string' ? null : match.Id
    const label = `Slot ${index + 1} (source instance ${id}, ${typeId})`
    copy.rows.push({ ...place, label, before: current, after: next, changed: current !== next })
    copy.slots.push(next)
  }
  return copy
}

/** The one champion that it can be, or the code of why there is none. */
function matchFor(
  hero: RosterHeroObservation | undefined,
  matches: RosterHeroObservation[],
  taken: (number | null)[],
): RosterHeroObservation | string {
  const [candidate, ...others] = matches.filter(isEligible)
  if (!hero || matches.length === 0) return 'missing-champion'
  if (!isEligible(hero) || !candidate) return 'ineligible-champion'
  if (others.length > 0) return 'ambiguous-champion'
  return taken.includes(candidate.Id) ? 'reused-champion' : candidate
}
