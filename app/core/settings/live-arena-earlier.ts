import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { fits, integerIn, isRecord } from '../../shared/shape.ts'
import { expect, expectTypeIds } from './live-arena-policy.ts'

const priorities = ['enabled', 'pickPriority', 'fallbackPriority', 'banPriority', 'leaderPriority']
const priorityLists = [
  [...priorities, 'useExpiringInboxRefills', 'additionalInboxRefillsPerDay', 'maxGemRefillsPerReset'],
  [...priorities, 'maxFights', 'maxGemRefillsPerReset'],
  [...priorities, 'maxFights', 'maxLosses', 'maxTokens'],
]

/** Brings what earlier versions stored to the members of today's policy. */
export function fromEarlierPolicy(stored: Record<string, unknown>): unknown {
  if (Object.hasOwn(stored, 'allowMultiRole')) return fromMultiRole(stored)
  if (priorityLists.some(names => hasExactly(stored, names))) return fromPriorityLists(stored)
  return stored
}

function hasExactly(stored: Record<string, unknown>, names: string[]): boolean {
  return Object.keys(stored).length === names.length && names.every(name => Object.hasOwn(stored, name))
}

/** A champion could have several roles; it keeps the first. */
function fromMultiRole(stored: Record<string, unknown>): unknown {
  const { allowMultiRole, ...policy } = stored
  if (typeof allowMultiRole !== 'boolean') return stored
  return allowMultiRole ? { ...policy, roles: withoutRepeats(policy.roles) } : policy
}

function withoutRepeats(roles: unknown): unknown {
  if (!Array.isArray(roles)) return roles
  const seen = new Set<unknown>()
  return roles.map(role => {
    if (!isRecord(role) || !Array.isArray(role.championIds)) return role
    const championIds = role.championIds.filter(id => !seen.has(id) && seen.add(id))
    return { ...role, championIds }
  })
}

/** The lists named kinds of champions, from which no pick among owned ones follows: only the bans live on. */
function fromPriorityLists(stored: Record<string, unknown>): unknown {
  const { pickPriority, fallbackPriority, leaderPriority, maxFights, maxLosses, maxTokens, ...kept } = stored
  for (const [name, ids] of Object.entries({ pickPriority, fallbackPriority, leaderPriority })) expectTypeIds(name, ids)
  for (const [name, limit] of Object.entries({ maxFights, maxLosses, maxTokens }))
    expect(limit === undefined || fits(integerIn(0, 100), limit), name, 'an integer from 0 to 100')
  return { ...liveArenaDefaults, useExpiringInboxRefills: false, ...kept }
}
