import { championFamilies } from '../../shared/champions.ts'
import { championTypeIds } from '../../shared/settings/arena.ts'
import {
  BUILTIN_ROLES,
  type LiveArenaPolicy,
  type LiveArenaRole,
  liveArenaPolicy,
  liveArenaRole,
  MAX_ROLES,
} from '../../shared/settings/live-arena.ts'
import { anything, boolean, fits, list, oneOf, record, string } from '../../shared/shape.ts'
import { validator } from './validator.ts'

const NO_POLICY = 'Invalid Live Arena policy.'
const INSTANCE_IDS = 'up to 256 unique positive champion instance IDs'

const { members } = liveArenaPolicy
const normalForm = validator(liveArenaPolicy, NO_POLICY)
/** The members of a policy and the values of its switches; whatever else is wrong has words of its own. */
const outline = record(
  Object.fromEntries(Object.entries(members).map(([name, shape]) => [name, shape === boolean ? boolean : anything])),
)
const roleOutline = record({ id: liveArenaRole.members.id, name: string, championIds: anything })

/** Answers the policy in its normal form, or fails with its first fault. */
export function validateSettings(value: unknown): LiveArenaPolicy {
  if (!fits(outline, value)) throw new Error(NO_POLICY)
  const has = (name: keyof LiveArenaPolicy) => fits<unknown>(members[name], value[name])
  expect(has('selectedTags'), 'selectedTags', 'unique supported HeroMarker codes')
  const roles = validateRoles(value.roles)
  const roleId = oneOf<string>(...roles.map(role => role.id))
  expect(has('slotRoles') && fits(list(roleId), value.slotRoles), 'slotRoles', 'five valid role IDs')
  const { banPriority } = value
  expectTypeIds('banPriority', banPriority)
  expect(has('leaderPriority'), 'leaderPriority', INSTANCE_IDS)
  expect(has('additionalInboxRefillsPerDay'), 'additionalInboxRefillsPerDay', 'an integer from 0 to 100')
  expect(has('maxGemRefillsPerReset'), 'maxGemRefillsPerReset', 'an integer from 0 to 8')
  return normalForm({ ...value, roles, banPriority: championFamilies(banPriority) })
}

function validateRoles(value: unknown): LiveArenaRole[] {
  const entries = list(anything, { min: BUILTIN_ROLES.length, max: MAX_ROLES })
  expect(fits(entries, value), 'roles', '3 to 15 role entries')
  const roles: LiveArenaRole[] = []
  for (const entry of value) roles.push(validateRole(entry, roles))
  const missing = BUILTIN_ROLES.find(({ id }) => !roles.some(role => role.id === id))
  if (missing) throw new Error(`Missing built-in Live Arena role: ${missing.id}.`)
  return roles
}

/** A role shares neither its id, nor its name, nor a champion with those before it. */
function validateRole(entry: unknown, earlier: LiveArenaRole[]): LiveArenaRole {
  if (!fits(roleOutline, entry)) throw new Error('Invalid Live Arena role entry.')
  const { id, championIds } = entry
  const name = entry.name.trim()
  expect(fits(liveArenaRole.members.name, name), 'role name', '1 to 32 characters')
  if (earlier.some(role => role.id === id)) throw new Error(`Duplicate Live Arena role ID: ${id}.`)
  if (earlier.some(role => role.name.toLowerCase() === name.toLowerCase()))
    throw new Error(`Duplicate Live Arena role name: ${name}.`)
  expect(fits(liveArenaRole.members.championIds, championIds), `roles.${id}.championIds`, INSTANCE_IDS)
  const taken = new Set(earlier.flatMap(role => role.championIds))
  const repeated = championIds.find(championId => taken.has(championId))
  if (repeated !== undefined) throw new Error(`Duplicate champion instance ${repeated} across roles.`)
  return { id, name, championIds }
}

export function expectTypeIds(name: string, value: unknown): asserts value is number[] {
  expect(fits(championTypeIds, value), name, 'up to 256 unique champion type IDs')
}

export function expect(holds: boolean, name: string, what: string): asserts holds {
  if (!holds) throw new Error(`Invalid Live Arena ${name}: expected ${what}.`)
}
