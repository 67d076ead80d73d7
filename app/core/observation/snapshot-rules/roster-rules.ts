import { INT32_MAX } from '../../../shared/shape.ts'
import type { RosterHeroObservation, SnapshotState } from '../../../shared/snapshot/snapshot.ts'
import { isBlank, within } from './terms.ts'

export function checkRosterGrammar(state: SnapshotState): string | null {
  const { Roster: roster, RosterError, Account: account } = state
  const capability = state.Capabilities.find(({ Id }) => Id === 'roster')
  if (!capability) return 'roster capability is missing'
  const available = capability.Status === 'available'
  if (!roster)
    return isBlank(RosterError) || available
      ? 'unavailable roster requires a named error and non-available capability'
      : null
  if (RosterError !== null || !available || state.Status !== 'candidate-state-validated' || !account)
    return 'roster value requires a validated account, available capability and null RosterError'
  if (!within(roster.AccountId, 1) || roster.AccountId !== account.AccountId)
    return 'roster AccountId must match the observed account as a positive safe integer'
  if (!within(roster.HeroCount, 0, 2048) || roster.HeroCount !== roster.Heroes.length)
    return 'roster must be complete and bounded to 2048 heroes'
  return checkHeroes(roster.Heroes)
}

function checkHeroes(heroes: RosterHeroObservation[]): string | null {
  let previousId = 0
  for (const { Id, TypeId, Grade, Level, Marker } of heroes) {
    const valid =
      within(Id, previousId + 1, INT32_MAX) &&
      within(TypeId, 1, INT32_MAX) &&
      within(Grade, 1, 6) &&
      within(Level, 1, Grade * 10) &&
      within(Marker, 0, INT32_MAX)
    if (!valid)
      return 'roster heroes require unique ascending positive int32 IDs, exact positive int32 TypeIds, valid grade/level and non-negative int32 Marker'
    previousId = Id
  }
  return null
}
