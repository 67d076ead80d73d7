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

/** What differs between two read results, the first hundred members. A list counts as one value. */
export function changes(previous: unknown, current: unknown): ChangeRecord[] {
  const found: ChangeRecord[] = []
  collect(previous, current, '', found)
  return found
}

function collect(before: unknown, after: unknown, path: string, found: ChangeRecord[]): void {
  if (found.length >= MAX_CHANGES || before === after) return
  if (!isRecord(before) || !isRecord(after)) {
    if (!deepEqual(before, after)) found.push({ path, before: before ?? null, after: after ?? null })
    return
  }
  for (const name in before) collectMember(before, after, path, name, found)
  for (const name in after) if (!Object.hasOwn(before, name)) collectMember(before, after, path, name, found)
}

function collectMember(
  before: Record<string, unknown>,
  after: Record<string, unknown>,
  parent: string,
  name: string,
  found: ChangeRecord[],
): void {
  const previous = before[name]
  const current = after[name]
  if (previous === current || RESTLESS_MEMBERS.has(name)) return
  const path = parent ? `${parent}.${name}` : name
  if (!RESTLESS_PATHS.has(path)) collect(previous, current, path, found)
}

/** Runs over every body that a client sends, so it allocates nothing and stops at the first difference. */
export function deepEqual(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (typeof one !== 'object' || typeof other !== 'object') return Number.isNaN(one) && Number.isNaN(other)
  if (one === null || other === null) return false
  if (Array.isArray(one)) return Array.isArray(other) && listsEqual(one, other)
  return !Array.isArray(other) && recordsEqual(one as Record<string, unknown>, other as Record<string, unknown>)
}

function listsEqual(one: unknown[], other: unknown[]): boolean {
  if (one.length !== other.length) return false
  for (let index = 0; index < one.length; index++) if (differ(one[index], other[index])) return false
  return true
}

function recordsEqual(one: Record<string, unknown>, other: Record<string, unknown>): boolean {
  let surplus = 0
  for (const name in one) {
    const value = other[name]
    if (differ(one[name], value) || (value === undefined && !Object.hasOwn(other, name))) return false
    surplus++
  }
  for (const _name in other) surplus--
  return surplus === 0
}

/** Spares most values, which are plain and equal, a call of the whole comparison. */
function differ(one: unknown, other: unknown): boolean {
  return one !== other && !deepEqual(one, other)
}
