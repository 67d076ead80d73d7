import { isRecord } from '../../shared/shape.ts'
import type { SquadMember } from '../../shared/squad-gear.ts'

export const MAX_ROWS = 10_000
const MAX_MEMBERS = 2048
const MAX_TEXT = 512
/** How many artifacts a champion can wear. */
export const PIECES = 9

/** A squad as a tool describes it. */
export interface ImportedSquad {
  sourceId: string
  name: string
  category: string[]
  members: SquadMember[]
  /** The tool's rows that make up the squad, where it has no better way to recognise one. */
  rowIds?: number[]
}

export function numericId(value: unknown): number {
  if (!Number.isSafeInteger(value) || (value as number) < 1) throw new Error('Invalid numeric ID.')
  return value as number
}

export function squadText(value: unknown): string {
  if (typeof value !== 'string' || value.length > MAX_TEXT || value.trim() === '')
    throw new Error('Invalid squad text.')
  return value
}

export function object(value: unknown): Record<string, unknown> {
  if (!isRecord(value)) throw new Error('Invalid object in squad catalog.')
  return value
}

export function rows(value: unknown, max = MAX_ROWS): unknown[] {
  if (!Array.isArray(value) || value.length > max) throw new Error('Invalid or oversized squad list.')
  return value
}

export function squadMember(heroId: unknown, artifactIds: unknown): SquadMember {
  const artifacts = rows(artifactIds, PIECES).map(numericId)
  assertDistinct(artifacts, 'Duplicate artifact ID.')
  return { heroId: numericId(heroId), artifactIds: artifacts }
}

export function squadMembers(value: unknown, toMember: (row: unknown) => SquadMember): SquadMember[] {
  const members = rows(value, MAX_MEMBERS).map(toMember)
  assertDistinct(
    members.map(member => member.heroId),
    'Duplicate squad member.',
  )
  return members
}

export function assertDistinct(values: readonly unknown[], refusal: string): void {
  if (new Set(values).size !== values.length) throw new Error(refusal)
}
