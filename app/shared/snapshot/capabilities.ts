import { type Infer, nullable, record, type Shape, string } from '../shape.ts'

/** The parts of an observation. Every sample says of each whether it could be read. */
export const READ_CAPABILITY_IDS = Object.freeze([
  'account',
  'views',
  'arena.classic',
  'arena.tag',
  'arena.squads',
  'arena.draft',
  'arena.finish',
  'quests',
  'roster',
  'equipment',
  'shops',
  'events',
  'dungeon-selection',
  'combat',
] as const)

/**
 * available: this sample carries the value. inactive: healthy, but there is no value now.
 * unsupported: the engine has no reader for it. error: the read failed.
 */
export const READ_CAPABILITY_STATUSES = Object.freeze(['available', 'inactive', 'unsupported', 'error'] as const)

export type ReadCapabilityId = (typeof READ_CAPABILITY_IDS)[number]
export type ReadCapabilityStatus = (typeof READ_CAPABILITY_STATUSES)[number]

export const readCapability = record({
  Id: string as Shape<ReadCapabilityId>,
  Status: string as Shape<ReadCapabilityStatus>,
  Code: nullable(string),
  Message: nullable(string),
})

export type ReadCapability = Infer<typeof readCapability>
