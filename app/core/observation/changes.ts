import { isRecord } from '../../shared/shape.ts'

export interface ChangeRecord {
  /** Member names joined by "."; empty for the whole value. */
  path: string
  before: unknown
  after: unknown
}

const MAX_CHANGES = 100
/** These differ from sample to sample although nothing happened in the game. */
const RESTLESS_MEMBERS = new Set(['captured_utc', 'Modules'])
const RESTLESS_PATHS = new Set(['snapshot.state.Account.ArenaInbox.AsOfUtc'])

/**
 * What differs between two read results, the first hundred members. A list counts as one value. Wherever both say the
 * same, the current result takes over the object of the previous one: what goes on unchanged stands in memory once, and
 * whoever asks what is new sees it by identity.
 */
export function adoptUnchanged(previous: unknown, current: unknown): ChangeRecord[] {
  const found: ChangeRecord[] = []
  compare(previous, current, '', found)
  return found
}

/** True when both say the same, restless members included. */
function compare(before: unknown, after: unknown, path: string, found: ChangeRecord[]): boolean {
  if (before === after) return true
  if (!isRecord(before) || !isRecord(after)) {
    const isSame = adoptEqual(before, after)
    if (!isSame && found.length < MAX_CHANGES) found.push({ path, before: before ?? null, after: after ?? null })
    return isSame
  }
  let isSame = true
  for (const name in before) if (!compareMember(before, after, path, name, found)) isSame = false
  for (const name in after)
    if (!Object.hasOwn(before, name)) {
      compareMember(before, after, path, name, found)
      isSame = false
    }
  return isSame
}

function compareMember(
  before: Record<string, unknown>,
  after: Record<string, unknown>,
  parent: string,
  name: string,
  found: ChangeRecord[],
): boolean {
  const previous = before[name]
  const current = after[name]
  if (previous === current) return true
  const path = parent ? `${parent}.${name}` : name
  const isRestless = RESTLESS_MEMBERS.has(name) || RESTLESS_PATHS.has(path)
  const isSame = isRestless ? adoptEqual(previous, current) : compare(previous, current, path, found)
  if (isSame) after[name] = previous
  return isSame
}

/** Runs over every body that a client sends, so it allocates nothing. */
function adoptEqual(before: unknown, after: unknown): boolean {
  if (before === after) return true
  if (typeof before !== 'object' || typeof after !== 'object' || before === null || after === null) return false
  const isList = Array.isArray(before)
  if (isList !== Array.isArray(after)) return false
  return isList
    ? adoptElements(before, after as unknown[])
    : adoptMembers(before as Record<string, unknown>, after as Record<string, unknown>)
}

function adoptElements(before: unknown[], after: unknown[]): boolean {
  let isSame = before.length === after.length
  for (let index = Math.min(before.length, after.length) - 1; index >= 0; index--) {
    const element = before[index]
    if (element === after[index]) continue
    if (adoptEqual(element, after[index])) after[index] = element
    else isSame = false
  }
  return isSame
}

function adoptMembers(before: Record<string, unknown>, after: Record<string, unknown>): boolean {
  let isSame = true
  let surplus = 0
  for (const name in after) {
    surplus++
    const value = before[name]
    if (value === after[name] && value !== undefined) continue
    if (adoptEqual(value, after[name]) && Object.hasOwn(before, name)) after[name] = value
    else isSame = false
  }
  for (const _name in before) surplus--
  return isSame && surplus === 0
}
