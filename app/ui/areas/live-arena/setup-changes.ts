import { championFamilyBase } from '../../../shared/champions.ts'
import {
  BUILTIN_ROLES,
  type LiveArenaPolicy,
  type LiveArenaRole,
  MAX_ROLES,
} from '../../../shared/settings/live-arena.ts'
import { isEqual } from '../../feeds/keep-equal.ts'
import { typeIdRefusal } from '../arena/avoid-list.ts'
import { isTagged, type RosterHero } from './draft-pool.ts'

/*
 * What the operator can change of the draft. Each change is made for the policy as it is by the time it is saved.
 */

type Change = (policy: LiveArenaPolicy) => Partial<LiveArenaPolicy>

/** `roster` is empty while it was not read: roles and leaders are then left as they are. */
export function toggleTag(tag: number, roster: RosterHero[]): Change {
  return policy => {
    const isAdded = !policy.selectedTags.includes(tag)
    const selectedTags = isAdded ? [...policy.selectedTags, tag] : policy.selectedTags.filter(other => other !== tag)
    if (roster.length === 0) return { selectedTags }
    const pool = new Set(idsOf(roster.filter(isTagged(selectedTags))))
    const kept = policy.leaderPriority.filter(id => pool.has(id))
    const added = isAdded ? idsOf(roster.filter(isTagged([tag]))).filter(id => !kept.includes(id)) : []
    return {
      selectedTags,
      roles: keepMembers(policy.roles, pool),
      leaderPriority: [...kept, ...added],
      leaderInitialized: policy.leaderInitialized || pool.size > 0,
    }
  }
}

const MAX_LEADERS = 256

/** Takes out who left the pool since the roster was last read. Without a difference nothing is left to save. */
export function reconcileWithRoster(roster: RosterHero[]): Change {
  return policy => {
    const pool = new Set(idsOf(roster.filter(isTagged(policy.selectedTags))))
    const isFirst = !policy.leaderInitialized && pool.size > 0
    const next = {
      roles: keepMembers(policy.roles, pool),
      // More could not be saved. The others can be added by hand.
      leaderPriority: isFirst ? [...pool].slice(0, MAX_LEADERS) : policy.leaderPriority.filter(id => pool.has(id)),
      leaderInitialized: policy.leaderInitialized || isFirst,
    }
    const names = Object.keys(next) as (keyof typeof next)[]
    return Object.fromEntries(names.filter(name => !isEqual(next[name], policy[name])).map(name => [name, next[name]]))
  }
}

function idsOf(heroes: RosterHero[]): number[] {
  return heroes.map(hero => hero.Id)
}

function keepMembers(roles: LiveArenaRole[], pool: Set<number>): LiveArenaRole[] {
  return roles.map(role => ({ ...role, championIds: role.championIds.filter(id => pool.has(id)) }))
}

export const MAX_ROLE_NAME = 32

/** Why a role of this name cannot be added; null when it can. */
export function roleNameRefusal(name: string, roles: LiveArenaRole[]): string | null {
  if (!name) return 'Enter a role name.'
  if (name.length > MAX_ROLE_NAME) return 'Role name must be 32 characters or fewer.'
  if (roles.length >= MAX_ROLES) return 'Maximum of 15 roles reached.'
  return isNameTaken(name, roles) ? 'A role with that name already exists.' : null
}

function isNameTaken(name: string, roles: LiveArenaRole[]): boolean {
  return roles.some(role => role.name.toLowerCase() === name.toLowerCase())
}

export function addRole(name: string): Change {
  return ({ roles }) => ({ roles: [...roles, { id: customRoleId(name, roles), name, championIds: [] }] })
}

/** Such as "custom_tank", or "custom_tank_2" beside one that is called alike. */
function customRoleId(name: string, roles: Pick<LiveArenaRole, 'id'>[]): string {
  const slug = name
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, '_')
    .replaceAll(/^_|_$/g, '')
    .slice(0, MAX_ROLE_NAME)
  const id = `custom_${slug || 'role'}`
  const isFree = (id: string) => !roles.some(role => role.id === id)
  let number = 1
  const numbered = () => (number === 1 ? id : `${id}_${number}`)
  while (!isFree(numbered())) number++
  return numbered()
}

export function isCustomRole(id: string): boolean {
  return !BUILTIN_ROLES.some(role => role.id === id)
}

/** A name that cannot be taken leaves the old one. */
export function renameRole(id: string, name: string): Change {
  return ({ roles }) => {
    const others = roles.filter(role => role.id !== id)
    const isValid = name.length > 0 && name.length <= MAX_ROLE_NAME && !isNameTaken(name, others)
    return { roles: isValid ? withRole(roles, id, { name }) : roles }
  }
}

/** Its slots ask for damage from then on, and its members go back to the pool. */
export function deleteRole(id: string): Change {
  return ({ roles, slotRoles }) => ({
    roles: roles.filter(role => role.id !== id),
    slotRoles: slotRoles.map(role => (role === id ? 'damage' : role)),
  })
}

/** Nobody is in two roles. */
export function assignHero(heroId: number, roleId: string): Change {
  return ({ roles }) => ({
    roles: roles.map(role => {
      const isMember = role.championIds.includes(heroId)
      if (isMember === (role.id === roleId)) return role
      const championIds = isMember ? role.championIds.filter(id => id !== heroId) : [...role.championIds, heroId]
      return { ...role, championIds }
    }),
  })
}

export function removeHero(heroId: number): Change {
  return ({ roles }) => ({
    roles: roles.map(role => ({ ...role, championIds: role.championIds.filter(id => id !== heroId) })),
  })
}

export function reorderRole(id: string, championIds: number[]): Change {
  return ({ roles }) => ({ roles: withRole(roles, id, { championIds }) })
}

function withRole(roles: LiveArenaRole[], id: string, change: Partial<LiveArenaRole>): LiveArenaRole[] {
  return roles.map(role => (role.id === id ? { ...role, ...change } : role))
}

export function setSlotRole(slot: number, roleId: string): Change {
  return ({ slotRoles }) => ({ slotRoles: slotRoles.with(slot, roleId) })
}

const MAX_BANS = 256
export const BANS_FULL = 'Ban priority list is at the 256 champion limit.'

/** Adds the champion’s family at the end, or takes it out. A full list takes no more. */
export function toggleBan(typeId: number): Change {
  const family = championFamilyBase(typeId)
  return ({ banPriority }) => {
    if (banPriority.includes(family)) return { banPriority: banPriority.filter(other => other !== family) }
    return { banPriority: isFull(banPriority) ? banPriority : [...banPriority, family] }
  }
}

export function isFull(banPriority: number[]): boolean {
  return banPriority.length >= MAX_BANS
}

/** Why a typed id cannot be banned; null when it can. */
export function banRefusal(text: string, banPriority: number[]): string | null {
  const refusal = typeIdRefusal(text)
  if (refusal !== null) return refusal
  if (banPriority.includes(championFamilyBase(Number(text)))) return 'Already in the ban priority list.'
  return isFull(banPriority) ? BANS_FULL : null
}
