/**
 * Strict shapes for data from outside: one description gives both the check and the TypeScript type.
 * A check allocates nothing while the value fits; the first fault found is the one reported.
 */
export interface Shape<T> {
  /** Null when the value fits, else its first fault, depth first and in the order of declaration. */
  fault(value: unknown): Fault | null
  /** Only carries the type; never present at run time. */
  readonly type?: T
}

/** `says` puts the path of the faulty value into its sentence; `at` grows from the inside out. */
interface Fault {
  at: string
  says: (path: string) => string
}

export type Infer<S> = S extends Shape<infer T> ? T : never

export function fits<T>(shape: Shape<T>, value: unknown): value is T {
  return shape.fault(value) === null
}

/** The first fault as a sentence such as "policy.stages[2] is not an integer", or null. */
export function faultText(shape: Shape<unknown>, value: unknown, root: string): string | null {
  const fault = shape.fault(value)
  return fault ? fault.says(root + fault.at) : null
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A shape from any yes/no rule; `kind` completes the sentence "<path> is not ...". */
export function rule<T>(kind: string, holds: (value: unknown) => boolean): Shape<T> {
  const fault = isNot(kind)
  return { fault: value => (holds(value) ? null : fault) }
}

function isNot(kind: string): Fault {
  return Object.freeze({ at: '', says: (path: string) => `${path} is not ${kind}` })
}

const notBoolean = isNot('a boolean')
const notString = isNot('a string')
const notInteger = isNot('an integer')

// These three see nearly every value of a large body, so they go without the call that `rule` adds.
export const boolean: Shape<boolean> = { fault: value => (typeof value === 'boolean' ? null : notBoolean) }
export const string: Shape<string> = { fault: value => (typeof value === 'string' ? null : notString) }
/** Any whole number, whatever its size. */
export const integer: Shape<number> = { fault: value => (Number.isInteger(value) ? null : notInteger) }

/** For what is judged later, in words of its own. */
export const anything: Shape<unknown> = { fault: () => null }

/** The largest number that the game keeps for its own ids and amounts. */
export const INT32_MAX = 2 ** 31 - 1

/** A shape that also tells its bounds, for fields in which such a number is entered. */
interface IntegerRange extends Shape<number> {
  readonly min: number
  readonly max: number
}

/** A whole number that a double holds exactly, within bounds. */
export function integerIn(min: number, max: number = Number.MAX_SAFE_INTEGER): IntegerRange {
  const inRange = (value: unknown) =>
    Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max
  return { ...rule<number>(`an integer in ${min}..${max}`, inRange), min, max }
}

/** Text whose length in UTF-16 code units lies within bounds. */
export function textOf(min: number, max: number): Shape<string> {
  return rule(
    `text of ${min} to ${max} characters`,
    value => typeof value === 'string' && value.length >= min && value.length <= max,
  )
}

export function matching(pattern: RegExp, kind = 'text of the expected form'): Shape<string> {
  return rule(kind, value => typeof value === 'string' && pattern.test(value))
}

/** A shape that also lists what there is to choose from. */
interface Choice<T> extends Shape<T> {
  readonly choices: readonly T[]
}

export function oneOf<const T extends string | number | boolean | null>(...choices: T[]): Choice<T> {
  const names = choices.map(choice => JSON.stringify(choice)).join(', ')
  return { ...rule<T>(`one of ${names}`, value => choices.includes(value as T)), choices }
}

export function nullable<T>(inner: Shape<T>): Shape<T | null> {
  return { fault: value => (value === null ? null : inner.fault(value)) }
}

/** The first alternative that fits; the last one's fault when none does. */
export function either<A, B>(first: Shape<A>, second: Shape<B>): Shape<A | B> {
  return { fault: value => first.fault(value) && second.fault(value) }
}

/** A shape whose values must also hold to a rule of their own; `kind` completes the sentence "<path> is not ...". */
export function where<T>(shape: Shape<T>, kind: string, holds: (value: T) => boolean): Shape<T> {
  const broken = isNot(kind)
  return { fault: value => shape.fault(value) ?? (holds(value as T) ? null : broken) }
}

/** A shape that has one sentence of its own for whatever is wrong. */
export function inWords<T>(shape: Shape<T>, sentence: string): Shape<T> {
  const fault: Fault = { at: '', says: () => sentence }
  return { fault: value => (shape.fault(value) ? fault : null) }
}

interface ListBounds<T> {
  min?: number
  max?: number
  /** No two elements may share this key; `true` compares the elements themselves. */
  distinct?: true | ((element: T) => unknown)
}

export function list<T>(
  element: Shape<T>,
  { min = 0, max = Number.POSITIVE_INFINITY, distinct }: ListBounds<NoInfer<T>> = {},
): Shape<T[]> {
  const notList = isNot('an array')
  const wrongLength: Fault = { at: '', says: path => `${path} does not hold ${min} to ${max} entries` }
  const repeated: Fault = { at: '', says: path => `${path} holds an entry twice` }
  const keyOf = distinct === true ? (element: T) => element : distinct
  return {
    fault(value) {
      if (!Array.isArray(value)) return notList
      if (value.length < min || value.length > max) return wrongLength
      for (let index = 0; index < value.length; index++) {
        const fault = element.fault(value[index])
        if (fault) return inside(`[${index}]`, fault)
      }
      return keyOf && holdsRepeat(value, keyOf) ? repeated : null
    },
  }
}

/** Whether two items share a key. Ascending numbers, as most lists of ids are, settle it without a set. */
export function holdsRepeat<T>(items: T[], keyOf: (item: T) => unknown): boolean {
  let highest = Number.NEGATIVE_INFINITY
  for (const item of items) {
    const key = keyOf(item)
    if (typeof key !== 'number' || !(key > highest)) return new Set(items.map(keyOf)).size !== items.length
    highest = key
  }
  return false
}

export type Members = Record<string, Shape<unknown> | OptionalMember<unknown>>

interface OptionalMember<T> {
  optional: Shape<T>
}

/** A member that may be absent; when present it must fit. */
export function optional<T>(shape: Shape<T>): OptionalMember<T> {
  return { optional: shape }
}

type RequiredNames<M> = { [K in keyof M]: M[K] extends OptionalMember<unknown> ? never : K }[keyof M]
type OptionalNames<M> = { [K in keyof M]: M[K] extends OptionalMember<unknown> ? K : never }[keyof M]
type Flat<T> = { [K in keyof T]: T[K] }
export type RecordOf<M> = Flat<
  { [K in RequiredNames<M>]: M[K] extends Shape<infer T> ? T : never } & {
    [K in OptionalNames<M>]?: M[K] extends OptionalMember<infer T> ? T : never
  }
>

export interface RecordShape<M extends Members> extends Shape<RecordOf<M>> {
  readonly members: M
}

/**
 * Exactly these members: unknown ones are found first, then missing ones, then each value in order.
 * One walk settles it all; it is quickest where the value holds its members in the declared order.
 */
export function record<const M extends Members>(members: M): RecordShape<M> {
  const rows = Object.entries(members).map(([name, member], place) => ({
    name,
    place,
    required: !('optional' in member),
    shape: 'optional' in member ? member.optional : member,
  }))
  const rowOf = new Map(rows.map(row => [row.name, row]))
  return {
    members,
    fault(value) {
      if (!isRecord(value)) return notRecord
      let present = 0
      let first: Fault | null = null
      let firstPlace = rows.length
      for (const name in value) {
        const next = rows[present++]
        const row = next?.name === name ? next : rowOf.get(name)
        if (!row) return { at: `.${name}`, says: path => `unknown member ${path}` }
        const fault = row.shape.fault(value[name])
        if (fault && row.place < firstPlace) {
          first = inside(`.${name}`, fault)
          firstPlace = row.place
        }
      }
      const missing = present < rows.length && rows.find(row => row.required && !Object.hasOwn(value, row.name))
      return missing ? { at: `.${missing.name}`, says: path => `missing member ${path}` } : first
    },
  }
}

/** What an update of a record may say: some of its members, at least one. */
export function partOf<M extends Members>({ members }: RecordShape<M>): Shape<Partial<RecordOf<M>>> {
  const entries = Object.entries(members)
  const part = record(Object.fromEntries(entries.map(([name, m]) => [name, 'optional' in m ? m : optional(m)])))
  const empty: Fault = { at: '', says: path => `${path} names no member` }
  return { fault: value => part.fault(value) ?? (Object.keys(value as object).length === 0 ? empty : null) }
}

/** At least these members; whatever else the value holds does not matter. */
export function having<const M extends Members>(members: M): Shape<RecordOf<M>> {
  const known = record(members)
  const names = Object.keys(members)
  const pick = (value: Record<string, unknown>) =>
    Object.fromEntries(names.filter(name => Object.hasOwn(value, name)).map(name => [name, value[name]]))
  return { fault: value => known.fault(isRecord(value) ? pick(value) : value) }
}

const notRecord = isNot('an object')

/** The fault of a part, seen from the whole. */
function inside(step: string, fault: Fault): Fault {
  return { ...fault, at: step + fault.at }
}
