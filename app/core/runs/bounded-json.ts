import { isRecord } from '../../shared/shape.ts'

const MAX_DEPTH = 8
const MAX_TEXT_LENGTH = 1024
const MAX_ITEMS = 256
const MAX_MEMBERS = 64
const MAX_NAME_LENGTH = 256
const RESERVED_NAMES = ['__proto__', 'prototype', 'constructor']

/** The longest JSON text of one bounded value. */
export const MAX_JSON_LENGTH = 16_384

/** What keeps a value from being stored as it is, such as "is nested too deeply"; null when nothing does. */
export function boundsFault(value: unknown, depth = 0): string | null {
  if (depth > MAX_DEPTH) return 'is nested too deeply'
  if (value === null || typeof value === 'boolean') return null
  if (typeof value === 'number') return Number.isFinite(value) ? null : 'contains a non-finite number'
  if (typeof value === 'string') return value.length <= MAX_TEXT_LENGTH ? null : 'contains an oversized string'
  if (Array.isArray(value))
    return value.length <= MAX_ITEMS ? firstFault(value, depth) : 'contains too many array items'
  if (!isRecord(value)) return 'is not a plain JSON object'
  const names = Object.keys(value)
  if (names.length > MAX_MEMBERS) return 'contains too many keys'
  if (names.some(name => name.length > MAX_NAME_LENGTH || RESERVED_NAMES.includes(name)))
    return 'contains an invalid key'
  return firstFault(Object.values(value), depth)
}

/** For what may hold any number of things, but must be written down and put into words. */
export function canBeTold(value: unknown, depth = 0): boolean {
  if (typeof value !== 'object' || value === null) return true
  // Neither a text nor a number can be made of an object that has these as data.
  if (depth > MAX_DEPTH || Object.hasOwn(value, 'toString') || Object.hasOwn(value, 'valueOf')) return false
  return Object.values(value).every(member => canBeTold(member, depth + 1))
}

function firstFault(values: unknown[], depth: number): string | null {
  for (const value of values) {
    const fault = boundsFault(value, depth + 1)
    if (fault) return fault
  }
  return null
}
