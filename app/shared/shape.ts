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
export interface Fault {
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
  const fault: Fault = Object.freeze({ at: '', says: (path: string) => `${path} is not ${kind}` })
  return { fault: value => (holds(value) ? null : fault) }
}

export const boolean = rule<boolean>('a boolean', value => typeof value === 'boolean')
export const string = rule<string>('a string', value => typeof value === 'string')
/** Any whole number, whatever its size. */
export const integer = rule<number>('an integer', Number.isInteger)

/** A whole number that a double holds exactly, within bounds. */
export function integerIn(min: number, max: number = Number.MAX_SAFE_INTEGER): Shape<number> {
  return rule(
    `an integer in ${min}..${max}`,
    value => Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max,
  )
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

export function oneOf<const T extends string | number | boolean | null>(...choices: T[]): Shape<T> {
  return rule(`one of ${choices.map(choice => JSON.stringify(choice)).join(', ')}`, value =>
    choices.includes(value as T),
  )
}

export function nullable<T>(inner: Shape<T>): Shape<T | null> {
  return { fault: value => (value === null ? null : inner.fault(value)) }
}

/** The first alternative that fits; the last one's fault when none does. */
export function either<A, B>(first: Shape<A>, second: Shape<B>): Shape<A | B> {
  return { fault: value => first.fault(value) && second.fault(value) }
}

export interface ListBounds {
  min?: number
  max?: number
  /** No two elements may share this key; `true` compares the elements themselves. */
  distinct?: true | ((element: never) => unknown)
}

export function list<T>(
  element: Shape<T>,
  { min = 0, max = Number.POSITIVE_INFINITY, distinct }: ListBounds = {},
): Shape<T[]> {
  const notList: Fault = { at: '', says: path => `${path} is not an array` }
  const wrongLength: Fault = { at: '', says: path => `${path} does not hold ${min} to ${max} entries` }
  const repeated: Fault = { at: '', says: path => `${path} holds an entry twice` }
  const keyOf = distinct === true ? (value: unknown) => value : (distinct as ((value: unknown) => unknown) | undefined)
  return {
    fault(value) {
      if (!Array.isArray(value)) return notList
      if (value.length < min || value.length > max) return wrongLength
      for (let index = 0; index < value.length; index++) {
        const fault = element.fault(value[index])
        if (fault) return { ...fault, at: `[${index}]${fault.at}` }
      }
      if (keyOf && new Set(value.map(keyOf)).size !== value.length) return repeated
      return null
    },
  }
}

type Members = Record<string, Shape<unknown> | OptionalMember<unknown>>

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

/** Exactly these members: unknown ones are found first, then missing ones, then each value in order. */
export function record<const M extends Members>(members: M): RecordShape<M> {
  const rows = Object.entries(members).map(([name, member]) => ({
    name,
    required: !('optional' in member),
    shape: 'optional' in member ? member.optional : member,
  }))
  const known = new Set(rows.map(row => row.name))
  return {
    members,
    fault(value) {
      if (!isRecord(value)) return notRecord
      for (const name in value) if (!known.has(name)) return { at: `.${name}`, says: path => `unknown member ${path}` }
      for (const { name, required } of rows)
        if (required && !Object.hasOwn(value, name)) return { at: `.${name}`, says: path => `missing member ${path}` }
      for (const { name, shape } of rows) {
        if (!Object.hasOwn(value, name)) continue
        const fault = shape.fault(value[name])
        if (fault) return { ...fault, at: `.${name}${fault.at}` }
      }
      return null
    },
  }
}

const notRecord: Fault = { at: '', says: path => `${path} is not an object` }
