import { useSyncExternalStore } from 'react'

/** A state that views and others follow. */
export class Listenable<State> {
  #state: State
  readonly #listeners = new Set<() => void>()

  constructor(first: State) {
    this.#state = first
  }

  get state(): State {
    return this.#state
  }

  get hasListeners(): boolean {
    return this.#listeners.size > 0
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  renew(state: State): void {
    if (Object.is(state, this.#state)) return
    this.#state = state
    for (const listener of this.#listeners) listener()
  }
}

export function useListenable<State>(source: Listenable<State>): State {
  return useSyncExternalStore(source.subscribe, () => source.state)
}
