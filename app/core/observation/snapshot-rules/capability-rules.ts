/*
 * Checks the list of read capabilities in two separate steps. The grammar check looks at the list
 * alone: each fixed id once, with a cause exactly where the status is not available. The
 * consistency check then compares a status with the state member it speaks for, and finds a
 * capability by its id without testing for duplicates itself.
 */
import {
  READ_CAPABILITY_IDS,
  READ_CAPABILITY_STATUSES,
  type ReadCapability,
  type ReadCapabilityId,
  type SnapshotState,
} from '../../../shared/snapshot/snapshot.ts'

export function checkCapabilityGrammar(capabilities: ReadCapability[]): string | null {
  const seen = new Set<ReadCapabilityId>()
  for (const [index, { Id, Status, Code, Message }] of capabilities.entries()) {
    const row = `Capabilities[${index}]`
    if (!READ_CAPABILITY_IDS.includes(Id)) return `${row}.Id ${JSON.stringify(Id)} is not a fixed OBS-02 capability id`
    if (seen.has(Id)) return `${row}.Id ${JSON.stringify(Id)} is a duplicate capability id`
    // Reached only by known ids not met before, so the search after the loop can name the first
    // fixed id that the list lacks.
    seen.add(Id)
    if (!READ_CAPABILITY_STATUSES.includes(Status))
      return `${row}.Status ${JSON.stringify(Status)} is not one of available/inactive/unsupported/error`
    if (Status === 'available' && (Code !== null || Message !== null))
      return `${row} is available but carries a named cause (a §6 impossible state)`
    // An empty Code or Message is refused like null; both must be filled.
    if (Status !== 'available' && !(Code && Message))
      return `${row} is ${Status} without a non-empty Code and Message (every non-available status names its cause)`
  }
  const missing = READ_CAPABILITY_IDS.find(id => !seen.has(id))
  return missing ? `Capabilities is missing the fixed capability id ${JSON.stringify(missing)}` : null
}

export function checkCapabilityConsistency(state: SnapshotState): string | null {
  const { Account, Views, Quests, Arena } = state
  // The last entry is the wording for a value that stands beside a status other than available.
  // Null there switches that direction off, while available with no value is still refused.
  const pairs: [id: ReadCapabilityId, member: string, value: unknown, carried: string | null][] = [
    // An account may be known although its own read is not available.
    ['account', 'Account', Account, null],
    ['views', 'Views', Views, 'a successful inventory'],
    ['quests', 'Quests', Quests, 'a successful read'],
    ['arena.classic', 'Arena.Classic', Arena?.Classic, 'a value'],
    ['arena.tag', 'Arena.Tag', Arena?.Tag, 'a value'],
    ['arena.squads', 'Arena.Squads', Arena?.Squads, 'a value'],
    ['arena.draft', 'Arena.Draft', Arena?.Draft, 'a value'],
    ['arena.finish', 'Arena.Finish', Arena?.Finish, 'a value'],
  ]
  for (const [id, member, value, carried] of pairs) {
    // An id absent from the list gives undefined, which is treated as not available.
    const status = state.Capabilities.find(({ Id }) => Id === id)?.Status
    if (status === 'available' && !value)
      return `${id} capability is available but state.${member} is null (a §6 impossible state)`
    if (status !== 'available' && value && carried)
      return `${id} capability reports ${status} but state.${member} carries ${carried}`
  }
  return null
}
