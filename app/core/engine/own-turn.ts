import { setImmediate as nextTurn } from 'node:timers/promises'

let last = Promise.resolve()

/**
 * Gives each caller a turn of the event loop to itself. Many clients are asked and answer at the same moment; one after
 * the other, with everything else in between, they never hold up the loop for longer than one of them takes.
 */
export function ownTurn(): Promise<void> {
  last = last.then(() => nextTurn())
  return last
}
