import { fits, type Members, type RecordOf, type RecordShape } from '../../shared/shape.ts'

/** A check that answers a copy with its members in the declared order, or fails with one sentence. */
export function validator<M extends Members>(shape: RecordShape<M>, refusal: string): (value: unknown) => RecordOf<M> {
  const names = Object.keys(shape.members)
  return value => {
    if (!fits(shape, value)) throw new Error(refusal)
    const given: Record<string, unknown> = value
    const present = names.filter(name => Object.hasOwn(given, name))
    return structuredClone(Object.fromEntries(present.map(name => [name, given[name]]))) as RecordOf<M>
  }
}
