/** Who is called at an instant. */
const calls = new Map<number, Set<() => void>>()

/**
 * Calls at the next beat of a rhythm, together with everybody else who waits for it: the window then wakes up, asks and
 * draws once for all of them. A beat that comes too soon is left out. Answers with how to call it off.
 */
export function onBeat(every: number, call: () => void): () => void {
  const now = Date.now()
  const at = Math.ceil((now + every / 2) / every) * every
  const others = calls.get(at) ?? new Set()
  if (!calls.has(at)) setTimeout(() => beat(at), at - now)
  calls.set(at, others.add(call))
  return () => others.delete(call)
}

function beat(at: number): void {
  const due = calls.get(at) ?? []
  calls.delete(at)
  for (const call of due) call()
}
