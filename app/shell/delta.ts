/*
 * What leads from one plain value to the next. A reply that mostly repeats the one before it crosses the bridge as its
 * delta, and the page keeps its old objects wherever nothing changed.
 */

export type Delta =
  /** Takes the old value's place. */
  | { value: unknown }
  /** Members of a record that changed or came, and those that went. */
  | { members: [name: string, delta: Delta][]; gone?: string[] }
  /** A list from its start to its end: runs of old elements, and elements made from an old one. */
  | { pieces: ListPiece[] }

type ListPiece = [from: number, count: number] | { of?: number; delta: Delta }

/** Null when both say the same. The values are plain data; equal objects are recognised without looking into them. */
export function differenceOf(before: unknown, after: unknown): Delta | null {
  if (Object.is(before, after)) return null
  if (!isObject(before) || !isObject(after) || Array.isArray(before) !== Array.isArray(after)) return { value: after }
  return Array.isArray(before) ? listDifference(before, after as unknown as unknown[]) : recordDifference(before, after)
}

function recordDifference(before: Record<string, unknown>, after: Record<string, unknown>): Delta | null {
  const members: [string, Delta][] = []
  for (const name in after) {
    // Text of the bridge leaves out what is undefined.
    if (after[name] === undefined) continue
    const known = before[name] !== undefined && Object.hasOwn(before, name)
    const delta = known ? differenceOf(before[name], after[name]) : { value: after[name] }
    if (delta) members.push([name, delta])
  }
  const gone = Object.keys(before).filter(name => before[name] !== undefined && after[name] === undefined)
  if (gone.length) return { members, gone }
  return members.length ? { members } : null
}

function listDifference(before: unknown[], after: unknown[]): Delta | null {
  // A list that grows at its front shares its elements with the old one: each is found again wherever it went.
  const shared = isObject(before[0]) && after.includes(before[0])
  const places = shared ? new Map(before.map((element, index) => [element, index])) : null
  const pieces: ListPiece[] = []
  for (const [index, element] of after.entries()) {
    const of = places ? places.get(element) : index < before.length ? index : undefined
    const delta = of === undefined ? { value: element } : differenceOf(before[of], element)
    const last = pieces.at(-1)
    if (delta) pieces.push({ of, delta })
    else if (Array.isArray(last) && last[0] + last[1] === of) last[1]++
    else pieces.push([of as number, 1])
  }
  const runs = pieces.length === 1 && Array.isArray(pieces[0])
  return after.length === before.length && (runs || after.length === 0) ? null : { pieces }
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}

/** The value after a delta. Also runs in the page and therefore uses nothing from outside itself. */
export function applyDelta(before: unknown, delta: Delta): unknown {
  if ('value' in delta) return delta.value
  if ('pieces' in delta) {
    const old = before as unknown[]
    return delta.pieces.flatMap(piece =>
      Array.isArray(piece)
        ? old.slice(piece[0], piece[0] + piece[1])
        : [applyDelta(piece.of === undefined ? undefined : old[piece.of], piece.delta)],
    )
  }
  const old = before as Record<string, unknown>
  const gone = new Set(delta.gone)
  const kept = Object.entries(old).filter(([name]) => !gone.has(name))
  const changed = delta.members.map(([name, change]): [string, unknown] => [name, applyDelta(old[name], change)])
  return Object.fromEntries([...kept, ...changed])
}
